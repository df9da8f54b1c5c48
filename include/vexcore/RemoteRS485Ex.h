#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/RS485Device.h"

namespace vexcore {

/// A serial port of a device, over a connection of its own. One thread uses it at a time; any may close it, and whoever
/// waits there gets -503 (NotOpen).
class VEXCORE_API RemoteRS485Ex {
public:
    RemoteRS485Ex();
    RemoteRS485Ex(const DeviceInfoEx& device, const RS485Device& port);
    ~RemoteRS485Ex();
    RemoteRS485Ex(const RemoteRS485Ex&) = delete;
    RemoteRS485Ex& operator=(const RemoteRS485Ex&) = delete;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfoEx& device);
    void setRS485Device(const RS485Device& port);

    /// Sets the port as the record says. -505 (Busy) when it is open.
    int open();
    void close();

    int write(const char* data, int length);
    /// How many bytes came; 0 when there were none, -213 (NothingReceived) when the device doesn't answer. What it says
    /// later belongs to the next read.
    int read(char* buffer, int length);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
