#pragma once

#include "vexcore/RemoteObject.h"

namespace vexcore {

class ProtocolConfigAbility;
class ProtocolConfigParam;

/// By which protocol other makers' platforms reach a device.
class VEXCORE_API RemoteProtocolConfig : public virtual RemoteObject {
public:
    RemoteProtocolConfig() = default;
    explicit RemoteProtocolConfig(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteProtocolConfig(const DeviceInfoEx& device) : RemoteObject(device) {}
    RemoteProtocolConfig(const RemoteProtocolConfig&) = delete;
    RemoteProtocolConfig(RemoteProtocolConfig&&) noexcept = default;
    RemoteProtocolConfig& operator=(const RemoteProtocolConfig&) = delete;

    void setDeviceInfo(const DeviceInfo& device) { setDeivceInfo(device); }
    void setDeviceInfo(const DeviceInfoEx& device) { setDeivceInfo(device); }

    int setProtocolConfigParam(const ProtocolConfigParam& param);
    int getProtocolConfigParam(ProtocolConfigParam& param);
    int getProtocolConfigAbility(ProtocolConfigAbility& ability);
};

}  // namespace vexcore
