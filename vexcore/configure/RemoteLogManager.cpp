#include "vexcore/RemoteLogManager.h"
#include "vexcore/AlarmInfoExQueryParam.h"
#include "vexcore/AlarmInfoExRecordSet.h"
#include "vexcore/LogInfo.h"
#include "vexcore/LogInfoEx.h"
#include "vexcore/LogRequestParam.h"
#include "vexcore/LogRequestParamEx.h"
#include "vexcore/Results.h"
#include "vexcore/TimeStruct.h"
#include "vexcore/configure/RecordTimes.h"
#include "vexcore/messages/StringParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

/// A log is only read, so another try does no harm.
template <class Query>
int askTwice(Query query) {
    const int result = query();
    return result == 0 || result == Result::NoRecords ? result : query();
}

}  // namespace

// clang-format off

int RemoteLogManager::querySystemLog(const LogRequestParam& wanted, std::vector<LogInfo>& out) { return askTwice([&] { return device().askForPieces(402, wanted, 403, out); }); }
int RemoteLogManager::querySystemLog(const LogRequestParamEx& wanted, std::vector<LogInfoEx>& out) { return askTwice([&] { return device().askForPieces(411, wanted, 403, out); }); }

// clang-format on

int RemoteLogManager::queryAlarmLog(const AlarmInfoExQueryParam& wanted, std::vector<AlarmInfoExRecordSet>& alarms) {
    const int result = askTwice([&] { return device().askForPieces(557, withTimes(wanted), 403, alarms); });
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
