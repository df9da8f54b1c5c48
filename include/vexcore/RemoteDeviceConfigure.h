#pragma once

#include <string>

#include "vexcore/RemoteObject.h"

namespace vexcore {

/// Sends "DeviceConfigure" documents that an application writes itself, and hands the device's out. A document names
/// its command: <DeviceConfigure><CommandID PrimaryCommandID="401" SubCommandID="200"/>...</DeviceConfigure>.
class VEXCORE_API RemoteDeviceConfigure : public virtual RemoteObject {
public:
    RemoteDeviceConfigure() = default;
    explicit RemoteDeviceConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteDeviceConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    /// -4 (NullPointer) for an empty document, -8 (InvalidParameter) for one that names no such command; neither is
    /// sent.
    int setDeviceConfigure(const std::string& document);
    int getDeviceConfigure(const std::string& question, std::string& answer);
};

}  // namespace vexcore
