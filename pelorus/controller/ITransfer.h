#pragma once

#include <string>
#include <string_view>

#include "base/net/QNSocket.h"
#include "pelorus/messages/InetAddr.h"

namespace pelorus {

/// A socket that moves whole commands. One thread at a time uses it; only interrupt() is for any thread. Results are 0
/// or an error code, -4 when it isn't open. What else a socket can do, groups and TLS among it, getSocket() has.
class ITransfer {
public:
    ITransfer(quenor::IPVersion version, quenor::SocketType type) : socket_(version, type) {}
    virtual ~ITransfer() = default;

    int open() { return socket_.open() ? 0 : -202; }
    virtual void close() { socket_.close(); }
    bool isOpen() const { return socket_.getHandle() >= 0; }
    /// Ends what another thread waits for, and the connection with it.
    void interrupt() { socket_.interrupt(); }
    quenor::QNSocket& getSocket() { return socket_; }

    int bind(const quenor::Endpoint& local);
    int connectTimed(const quenor::Endpoint& peer, int timeoutMs);

    virtual int sendCommand(std::string_view packet, const quenor::Endpoint& to, int timeoutMs) = 0;
    /// -213 when no command came in time.
    virtual int receiveCommand(std::string& packet, int timeoutMs, quenor::Endpoint& from) = 0;

protected:
    quenor::QNSocket socket_;
};

quenor::Endpoint toEndpoint(const InetAddr& address);

}  // namespace pelorus
