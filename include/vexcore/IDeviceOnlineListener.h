#pragma once

#include "platform/Export.h"

namespace vexcore {

class DeviceBaseInfo;
class DeviceStateInfo;

/// An application derives from this to hear which devices come and go.
///
/// Anybody in the network can announce a device, also one that there isn't, or a known one while it is silent. So what
/// is told here proves nothing: before a password goes to such an address, Settings::tlsCaFile or tlsFingerprints have
/// to say who may answer there.
class VEXCORE_API IDeviceOnlineListener {
public:
    virtual ~IDeviceOnlineListener() = default;

    /// Whether a device is online, where it is and how it was found.
    virtual int onDeviceStateInfo(const DeviceStateInfo& state) = 0;
    /// What the device has told of itself: name, model, address, port, type and more. What it left out is empty.
    virtual int onDeviceBaseInfo(const DeviceBaseInfo& device) = 0;
};

}  // namespace vexcore
