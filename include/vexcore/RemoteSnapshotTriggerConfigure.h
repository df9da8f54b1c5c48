#pragma once

#include "vexcore/RemoteObject.h"

namespace vexcore {

/// Has a device take a picture.
class VEXCORE_API RemoteSnapshotTriggerConfigure : public virtual RemoteObject {
public:
    RemoteSnapshotTriggerConfigure() = default;
    explicit RemoteSnapshotTriggerConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteSnapshotTriggerConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    int triggerSnapshot(int camera, int flag);
};

}  // namespace vexcore
