#pragma once

#include <string>
#include <vector>

#include "vexcore/RemoteObject.h"
#include "vexcore/Results.h"

namespace vexcore {

class ManualSnapshotParameter;
class SnapshotFile;
class SnapshotQueryCondition;
class SnapshotStatus;

/// Finds and deletes the pictures that a device has stored.
class VEXCORE_API RemoteSnapshotFileManager : public virtual RemoteObject {
public:
    // What isn't open gives -4 (NullPointer) here; as a part of a larger object, what that one gives.
    RemoteSnapshotFileManager() : RemoteObject(DeviceInfoEx(), Result::NullPointer) {}
    explicit RemoteSnapshotFileManager(const DeviceInfo& device) : RemoteObject(device, Result::NullPointer) {}
    explicit RemoteSnapshotFileManager(const DeviceInfoEx& device) : RemoteObject(device, Result::NullPointer) {}

    int querySnapshot(const SnapshotQueryCondition& wanted, std::vector<SnapshotFile>& files);
    int deleteSnapshot(const SnapshotQueryCondition& wanted);
    int deleteSnapshotFile(const char* name);
    int deleteSnapshotFile(const std::string& name) { return deleteSnapshotFile(name.c_str()); }
    int deleteSnapshotFileList(const std::vector<std::string>& names);
    int getSnapshotStatus(std::vector<SnapshotStatus>& status);
    int startManualSnapshot(const ManualSnapshotParameter& param);
    int stopManualSnapshot(int camera);
};

}  // namespace vexcore
