#pragma once

#include "platform/Export.h"

namespace vexcore {

class DeviceBaseInfo;
class DeviceStateInfo;

/// An application derives from this to hear which devices come and go.
class VEXCORE_API IDeviceOnlineListener {
public:
    virtual ~IDeviceOnlineListener() = default;

    /// Whether a device is online, where it is and how it was found.
    virtual int onDeviceStateInfo(const DeviceStateInfo& state) = 0;
    /// Its address, port and type.
    virtual int onDeviceBaseInfo(const DeviceBaseInfo& device) = 0;
};

}  // namespace vexcore
