#pragma once

#include "vexcore/PTZOperations.h"
#include "vexcore/RemoteRS485.h"

namespace vexcore {

/// Turns a camera whose unit hangs on a serial port of a device. Speeds go from 0 to 63. An address, an operation or a
/// number that the unit's language can't say gives -8 (InvalidParameter).
class VEXCORE_API RemotePTZ : public PTZOperations {
public:
    enum Protocol { PelcoD = 1, PelcoP = 2 };

    RemotePTZ(const DeviceInfoEx& device, int port) : line_(device), port_(port) {}

    /// The unit's address on the line, 1 unless it is set, and the language that it speaks.
    void setAddress(int address) { address_ = address; }
    void setProtocol(Protocol protocol) { protocol_ = protocol; }

    int open();
    void close();

private:
    int send(int operation, std::initializer_list<int> values) override;

    RemoteRS485 line_;
    const int port_;
    int address_ = 1;
    Protocol protocol_ = PelcoD;
};

}  // namespace vexcore
