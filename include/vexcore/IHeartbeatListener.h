#pragma once

#include "platform/Export.h"

namespace vexcore {

class DeviceInfo;
class DeviceWorkState;

/// An application derives from this to hear how registered devices are doing.
class VEXCORE_API IHeartbeatListener {
public:
    virtual ~IHeartbeatListener() = default;

    /// The device's id, type and address. 0 answers it; after any other result it hears nothing.
    virtual int onHeartbeat(const DeviceInfo& device, const DeviceWorkState& state) = 0;
};

}  // namespace vexcore
