#pragma once

#include "vexcore/RemoteObject.h"

namespace vexcore {

class AVData;

/// Has a device take a picture.
class VEXCORE_API RemoteSnapshotTriggerConfigure : public virtual RemoteObject {
public:
    RemoteSnapshotTriggerConfigure() = default;
    explicit RemoteSnapshotTriggerConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteSnapshotTriggerConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    int triggerSnapshot(int camera, int flag);
    /// Brings the picture, into memory of its own. Other calls on the object wait until it is there.
    int getSnapshotPicture(int camera, AVData& picture);
};

}  // namespace vexcore
