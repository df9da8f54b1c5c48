#pragma once

#include "pelorus/controller/ITransfer.h"

namespace pelorus {

/// Commands in datagrams, each in one of its own.
class UDPTransfer : public ITransfer {
public:
    explicit UDPTransfer(quenor::IPVersion version) : ITransfer(version, quenor::SocketType::datagram) {}

    int sendCommand(std::string_view packet, const quenor::Endpoint& to, int timeoutMs) override;
    /// A datagram beyond 5600 bytes is dropped and gives -212.
    int receiveCommand(std::string& packet, int timeoutMs, quenor::Endpoint& from) override;
};

}  // namespace pelorus
