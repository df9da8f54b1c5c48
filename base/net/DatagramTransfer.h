#pragma once

#include "base/net/ITransfer.h"

namespace quenor {

/// Commands in datagrams, each in one of its own.
class DatagramTransfer : public ITransfer {
public:
    explicit DatagramTransfer(IPVersion version) : ITransfer(version, SocketType::datagram) {}

    int sendCommand(std::string_view packet, const Endpoint& to, int timeoutMs) override;
    /// A datagram beyond 5600 bytes is dropped and gives Result::ConnectionLost.
    int receiveCommand(std::string& packet, int timeoutMs, Endpoint& from) override;
};

}  // namespace quenor
