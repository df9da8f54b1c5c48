#pragma once

#include "pelorus/controller/ITransfer.h"

namespace pelorus {

/// Commands over a connection. One that comes in pieces is put together, over several calls if need be. Once the bytes
/// on the connection can't be told apart any more, it closes: a command was sent in part, or something came that is
/// none.
class TCPTransfer : public ITransfer {
public:
    explicit TCPTransfer(quenor::IPVersion version) : ITransfer(version, quenor::SocketType::stream) {}

    void close() override;
    int sendCommand(std::string_view packet, const quenor::Endpoint& to, int timeoutMs) override;
    /// The time-out is for the head and for each 64 KB of the body.
    int receiveCommand(std::string& packet, int timeoutMs, quenor::Endpoint& from) override;

private:
    int receiveUpTo(std::size_t size, int timeoutMs);
    int giveUp(int result);

    std::string received_;
};

}  // namespace pelorus
