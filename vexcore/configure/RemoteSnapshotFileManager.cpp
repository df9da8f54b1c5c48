#include <string>

#include "base/time/TimeStringConverter.h"
#include "vexcore/ManualSnapshotParameter.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RemoteSnapshotFileManager.h"
#include "vexcore/Results.h"
#include "vexcore/SnapshotFile.h"
#include "vexcore/SnapshotQueryCondition.h"
#include "vexcore/SnapshotStatus.h"
#include "vexcore/configure/RecordTimes.h"
#include "vexcore/messages/SnapshotFileList.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

/// Takes off what stands behind the last "_".
std::string takeLast(std::string& name) {
    const std::size_t at = name.rfind('_');
    const std::string last = at == std::string::npos ? "" : name.substr(at + 1);
    name.resize(at == std::string::npos ? 0 : at);
    return last;
}

bool isNumber(const std::string& text) {
    constexpr std::size_t mostDigits = 9;
    return !text.empty() && text.size() <= mostDigits && text.find_first_not_of("0123456789") == std::string::npos;
}

/// Names are made of the device's id and address, the camera, the time to the millisecond and the reason for the
/// picture, with "_" between them. Read from the end, since an id may hold one too. Other names say nothing.
SnapshotFile readName(const std::string& name) {
    std::string rest = name;
    std::string reason = takeLast(rest);
    reason = reason.substr(0, reason.find('.'));
    const std::string time = takeLast(rest), camera = takeLast(rest), address = takeLast(rest);
    std::uint64_t timeMs = 0;
    SnapshotFile file;
    const bool isRead = isNumber(reason) && isNumber(camera) && quenor::TimeStringConverter::toTimeMs(time, timeMs) &&
                        !rest.empty() && !address.empty() && file.setDeviceId(rest.c_str()) &&
                        file.setDeviceIP(address.c_str());
    if (!isRead) return {};
    file.setCameraId(std::stoi(camera));
    file.setSnapshotFileTime(static_cast<std::int64_t>(timeMs));
    file.setSnapshotPolicyType(std::stoi(reason));
    return file;
}

}  // namespace

int RemoteSnapshotFileManager::querySnapshot(const SnapshotQueryCondition& wanted, std::vector<SnapshotFile>& files) {
    SnapshotFileList found;
    const int result = device().ask(726, withTimes(wanted), 727, found);
    if (result != 0) return result;
    files = *found.getFiles();
    completeTimes(files);
    return 0;
}
int RemoteSnapshotFileManager::deleteSnapshot(const SnapshotQueryCondition& wanted) {
    return device().send(728, withTimes(wanted));
}

int RemoteSnapshotFileManager::deleteSnapshotFile(const char* name) {
    return name ? deleteSnapshotFileList({name}) : Result::NullPointer;
}
int RemoteSnapshotFileManager::deleteSnapshotFileList(const std::vector<std::string>& names) {
    if (names.empty()) return Result::NullPointer;
    std::vector<SnapshotFile> files(names.size());
    for (std::size_t i = 0; i < names.size(); ++i) {
        files[i] = readName(names[i]);
        if (!files[i].setSnapshotFileName(names[i].c_str()))
            return Result::InvalidParameter;  // no picture's name is as long
    }
    completeTimes(files);
    SnapshotFileList list;
    *list.getFiles() = files;
    return device().send(729, list);
}

int RemoteSnapshotFileManager::getSnapshotStatus(std::vector<SnapshotStatus>& status) {
    return device().ask(730, 731, status);
}
int RemoteSnapshotFileManager::startManualSnapshot(const ManualSnapshotParameter& param) {
    return device().send(732, param);
}
int RemoteSnapshotFileManager::stopManualSnapshot(int camera) {
    RecordInfo record;
    record.setCameraId(camera);
    return device().send(733, std::vector{record});
}

}  // namespace vexcore
