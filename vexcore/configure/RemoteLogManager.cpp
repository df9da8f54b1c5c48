#include "vexcore/AlarmInfoExQueryParam.h"
#include "vexcore/AlarmInfoExRecordSet.h"
#include "vexcore/LogInfo.h"
#include "vexcore/LogInfoEx.h"
#include "vexcore/LogRequestParam.h"
#include "vexcore/LogRequestParamEx.h"
#include "vexcore/RemoteLogManager.h"
#include "vexcore/TimeStruct.h"
#include "vexcore/configure/RecordTimes.h"
#include "vexcore/messages/StringParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteLogManager::querySystemLog(const LogRequestParam& wanted, std::vector<LogInfo>& out) { return device().askForPieces(402, wanted, 403, out); }
int RemoteLogManager::querySystemLog(const LogRequestParamEx& wanted, std::vector<LogInfoEx>& out) { return device().askForPieces(411, wanted, 403, out); }

// clang-format on

int RemoteLogManager::queryAlarmLog(const AlarmInfoExQueryParam& wanted, std::vector<AlarmInfoExRecordSet>& alarms) {
    const int result = device().askForPieces(557, withTimes(wanted), 403, alarms);
    if (result == 0) completeTimes(alarms);
    return result;
}
int RemoteLogManager::getMatchAlarmLogDateList(const AlarmInfoExQueryParam& wanted, std::vector<TimeStruct>& days) {
    std::vector<StringParam> found;
    const int result = device().ask(561, withTimes(wanted), 742, found);
    if (result == 0) appendDays(found, days);
    return result;
}
int RemoteLogManager::getMatchAlarmLogDateList(const std::vector<AlarmInfoExQueryParam>& wanted,
                                               std::vector<TimeStruct>& days) {
    std::vector<StringParam> found;
    const int result = device().ask(562, withTimes(wanted), 742, found);
    if (result == 0) appendDays(found, days);
    return result;
}

}  // namespace vexcore
