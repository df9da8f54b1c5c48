#pragma once

#include <string>
#include <string_view>

#include "base/Results.h"
#include "base/net/QNSocket.h"

namespace quenor {

/// A socket that moves whole commands, heads included. One thread at a time uses it; only interrupt() is for any
/// thread. Results are 0 or an error code, Result::NullPointer when it isn't open. What else a socket can do, groups
/// and TLS among it, getSocket() has.
class ITransfer {
public:
    ITransfer(IPVersion version, SocketType type) : socket_(version, type) {}
    virtual ~ITransfer() = default;

    virtual int open() { return socket_.open() ? 0 : Result::CannotMakeSocket; }
    void close() { socket_.close(); }
    bool isOpen() const { return socket_.getHandle() >= 0; }
    /// Ends what another thread waits for, and the connection with it.
    void interrupt() { socket_.interrupt(); }
    QNSocket& getSocket() { return socket_; }

    int bind(const Endpoint& local);
    int connectTimed(const Endpoint& peer, int timeoutMs);

    virtual int sendCommand(std::string_view packet, const Endpoint& to, int timeoutMs) = 0;
    /// Result::NothingReceived when no command came in time.
    virtual int receiveCommand(std::string& packet, int timeoutMs, Endpoint& from) = 0;

protected:
    QNSocket socket_;
};

}  // namespace quenor
