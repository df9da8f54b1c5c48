#include <string>

#include "vexcore/ManualSnapshotParameter.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RemoteSnapshotFileManager.h"
#include "vexcore/Results.h"
#include "vexcore/SnapshotFile.h"
#include "vexcore/SnapshotQueryCondition.h"
#include "vexcore/SnapshotStatus.h"
#include "vexcore/configure/RecordTimes.h"
#include "vexcore/domain/SnapshotName.h"
#include "vexcore/messages/SnapshotFileList.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

/// Says nothing for a name of another form.
SnapshotFile readName(const std::string& name) {
    const auto said = SnapshotName::parse(name);
    SnapshotFile file;
    if (!said || !file.setDeviceId(said->deviceId.c_str()) || !file.setDeviceIP(said->deviceIp.c_str())) return {};
    file.setCameraId(said->camera);
    file.setSnapshotFileTime(said->time);
    file.setSnapshotPolicyType(said->policyType);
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
