#include "vexcore/RemoteRecordFileManager.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/RecordFile.h"
#include "vexcore/RecordFileEx.h"
#include "vexcore/RecordFileSearchParam.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RecordQueryCondition.h"
#include "vexcore/RecordQueryResult.h"
#include "vexcore/RecordSummaryInfo.h"
#include "vexcore/Results.h"
#include "vexcore/TimeStruct.h"
#include "vexcore/configure/RecordTimes.h"
#include "vexcore/messages/RecordFileTarget.h"
#include "vexcore/messages/StringParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

int RemoteRecordFileManager::queryRecord(const RecordQueryCondition& wanted, std::vector<RecordQueryResult>& results) {
    const int result = device().ask(714, withTimes(wanted), 713, results);
    if (result == 0) completeTimes(results);
    return result;
}
int RemoteRecordFileManager::queryRecordV2(const RecordQueryCondition& wanted,
                                           std::vector<RecordQueryResult>& results) {
    const int result = device().ask(714, withTimes(wanted), 713, results, {}, 2);
    if (result == 0) completeTimes(results);
    return result;
}

int RemoteRecordFileManager::query(const RecordFileSearchParam& wanted, std::vector<RecordFile>& files) {
    constexpr int mostTimeouts = 3;  // for each piece, as a device may search for long
    return device().waitAtLeast(mostTimeouts * getTimeout()).askForPieces(710, wanted, 711, files);
}

int RemoteRecordFileManager::getMatchRecordDateList(const RecordInfo& wanted, std::vector<TimeStruct>& days) {
    return getMatchRecordDateList(std::vector{wanted}, days);
}
int RemoteRecordFileManager::getMatchRecordDateList(const std::vector<RecordInfo>& wanted,
                                                    std::vector<TimeStruct>& days) {
    std::vector<StringParam> found;
    const int result = device().ask(712, withTimes(wanted), 742, found);
    if (result == 0) appendDays(found, days);
    return result;
}

int RemoteRecordFileManager::getRecordSummaryInfo(int camera, RecordSummaryInfo& info) {
    RecordSummaryInfo wanted;
    wanted.setCameraId(camera);
    wanted.setDeviceId(getDeviceInfo().getDeviceID());
    return device().ask(743, wanted, 743, info);
}

int RemoteRecordFileManager::LockRecord(const RecordInfo& record) {
    return device().send(737, withTimes(std::vector{record}));
}

int RemoteRecordFileManager::deleteRecordFile(const char* name) {
    RecordFileTarget file;
    if (!name) return Result::NullPointer;
    if (!file.setName(name)) return Result::WrongLength;  // never cut: that would be another recording
    DeviceCall call = device();
    const int result = call.send(664, file);  // whether it may be deleted
    return result == 0 ? call.send(663, file) : result;
}

int RemoteRecordFileManager::queryFtpRecord(const RecordQueryCondition& wanted, std::vector<RecordFileEx>& files) {
    const int result = device().ask(734, withTimes(wanted), 735, files);
    if (result == 0) completeTimes(files);
    return result;
}

int RemoteRecordFileManager::deleteFtpRecordFile(const std::vector<std::string>& names) {
    if (names.empty()) return Result::NullPointer;
    std::vector<RecordFileEx> files(names.size());
    for (std::size_t i = 0; i < names.size(); ++i) {
        if (!files[i].setRecordFileName(names[i].c_str())) return Result::WrongLength;
    }
    completeTimes(files);
    return device().send(736, files);
}

}  // namespace vexcore
