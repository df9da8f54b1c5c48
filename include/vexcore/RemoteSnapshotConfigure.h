#pragma once

#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class SnapshotParam;
class SnapshotPolicy;
class SnapshotSpaceInfo;

/// When and where a device stores pictures.
class VEXCORE_API RemoteSnapshotConfigure : public virtual RemoteObject {
public:
    RemoteSnapshotConfigure() = default;
    explicit RemoteSnapshotConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteSnapshotConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    int setSnapshot(int camera, const SnapshotParam& param);
    int getSnapshot(int camera, SnapshotParam& param);
    int setAllSnapshot(const std::vector<SnapshotParam>& params);
    int getAllSnapshot(std::vector<SnapshotParam>& params);
    int setSnapshotPolicy(int camera, const SnapshotPolicy& policy);
    int getSnapshotPolicy(int camera, SnapshotPolicy& policy);
    int setAllSnapshotPolicy(const std::vector<SnapshotPolicy>& policies);
    int getAllSnapshotPolicy(std::vector<SnapshotPolicy>& policies);
    int setSnapshotSpaceInfo(const SnapshotSpaceInfo& info);
    int getSnapshotSpaceInfo(SnapshotSpaceInfo& info);
};

}  // namespace vexcore
