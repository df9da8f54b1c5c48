#pragma once

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AlcatelSIPParam;
class CWMPParam;
class Ruzo3RParam;
class Viss2XParam;

/// How a device registers with other makers' platforms. It keeps that in a file of its own; -513 (NotConfigured) when
/// there is none yet, and -502 (DeviceFailed) when it is damaged, which nothing changes then.
class VEXCORE_API RemoteYRBProtocolConfigure {
public:
    RemoteYRBProtocolConfigure() = default;
    explicit RemoteYRBProtocolConfigure(const DeviceInfo& device) { setDeviceInfo(device); }
    explicit RemoteYRBProtocolConfigure(const DeviceInfoEx& device) { setDeviceInfo(device); }

    void setDeviceInfo(const DeviceInfo& device) { device_ = device; }
    void setDeviceInfo(const DeviceInfoEx& device) { device_ = device; }
    /// Each operation connects by itself, so there is nothing to open.
    int open() { return 0; }
    void close() {}

    int setCWMPParam(const CWMPParam& param);
    int getCWMPParam(CWMPParam& param);
    int setAlcatelSIPParam(const AlcatelSIPParam& param);
    int getAlcatelSIPParam(AlcatelSIPParam& param);
    int setRuzo3RParam(const Ruzo3RParam& param);
    int getRuzo3RParam(Ruzo3RParam& param);
    int setViss2XParam(const Viss2XParam& param);
    int getViss2XParam(Viss2XParam& param);

private:
    DeviceInfoEx device_;
};

}  // namespace vexcore
