#pragma once

#include "vexcore/RemoteObject.h"

namespace vexcore {

class DeviceMcuInfo;

/// The microcontrollers of a device.
class VEXCORE_API RemoteDeviceMcuInfo : public virtual RemoteObject {
public:
    RemoteDeviceMcuInfo() = default;
    explicit RemoteDeviceMcuInfo(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteDeviceMcuInfo(const DeviceInfoEx& device) : RemoteObject(device) {}
    RemoteDeviceMcuInfo(const RemoteDeviceMcuInfo&) = delete;
    RemoteDeviceMcuInfo(RemoteDeviceMcuInfo&&) noexcept = default;
    RemoteDeviceMcuInfo& operator=(const RemoteDeviceMcuInfo&) = delete;

    int getDeviceMcuInfo(DeviceMcuInfo& info);
};

}  // namespace vexcore
