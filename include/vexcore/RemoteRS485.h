#pragma once

#include "vexcore/RemoteObject.h"

namespace vexcore {

class RemotePTZ;

/// Writes to a serial port of a device.
class VEXCORE_API RemoteRS485 : public RemoteObject {
public:
    RemoteRS485() = default;
    explicit RemoteRS485(const DeviceInfoEx& device) : RemoteObject(device) {}
    RemoteRS485(const RemoteRS485&) = delete;
    RemoteRS485(RemoteRS485&&) noexcept = default;
    RemoteRS485& operator=(const RemoteRS485&) = delete;

    /// After open(). The mode is the device's own.
    int openCOM(int port, int mode);
    /// -8 (InvalidParameter) without data or without a port that is open.
    int write(const char* data, int length);
    int closeCOM();

private:
    friend class RemotePTZ;
    void closeBoth();  // the port and the connection, without waiting for a silent device

    int port_ = 0;
};

}  // namespace vexcore
