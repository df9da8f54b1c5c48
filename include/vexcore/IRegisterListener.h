#pragma once

#include "platform/Export.h"

namespace vexcore {

class DeviceAccessParam;
class DeviceSummaryInfo;

/// An application derives from this to decide which devices may register.
class VEXCORE_API IRegisterListener {
public:
    virtual ~IRegisterListener() = default;

    /// 0 accepts the device; it hears any other result as the reason for which it is refused. Nothing proves that it is
    /// the one that it says it is: its address is the one that the request came from.
    virtual int onRegister(const DeviceSummaryInfo& device, const DeviceAccessParam& access) = 0;
};

}  // namespace vexcore
