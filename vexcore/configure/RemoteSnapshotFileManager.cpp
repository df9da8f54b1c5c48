#include <regex>

#include "base/time/TimeStringConverter.h"
#include "vexcore/ManualSnapshotParameter.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RemoteSnapshotFileManager.h"
#include "vexcore/SnapshotFile.h"
#include "vexcore/SnapshotQueryCondition.h"
#include "vexcore/SnapshotStatus.h"
#include "vexcore/configure/RecordTimes.h"
#include "vexcore/messages/SnapshotFileList.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

/// Names are made of the device's id and address, the camera, the time to the millisecond and the reason for the
/// picture, with "_" between them. Read from the end, since an id may hold one too. False for any other name.
bool readName(const std::string& name, SnapshotFile& file) {
    static const std::regex form("(.+)_([^_]+)_([0-9]{1,9})_([0-9]{17})_([0-9]{1,9})(\\.[^_]*)?");
    std::smatch parts;
    std::uint64_t time = 0;
    return std::regex_match(name, parts, form) && quenor::TimeStringConverter::toTimeMs(parts[4], time) &&
           file.setDeviceId(parts[1].str().c_str()) && file.setDeviceIP(parts[2].str().c_str()) &&
           file.setCameraId(std::stoi(parts[3])) && file.setSnapshotFileTime(static_cast<std::int64_t>(time)) &&
           file.setSnapshotPolicyType(std::stoi(parts[5])) && file.setSnapshotFileName(name.c_str());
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

int RemoteSnapshotFileManager::deleteSnapshotFile(const std::string& name) { return deleteSnapshotFileList({name}); }
int RemoteSnapshotFileManager::deleteSnapshotFileList(const std::vector<std::string>& names) {
    if (names.empty()) return -4;
    std::vector<SnapshotFile> files(names.size());
    for (std::size_t i = 0; i < names.size(); ++i) {
        if (!readName(names[i], files[i])) return -8;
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
