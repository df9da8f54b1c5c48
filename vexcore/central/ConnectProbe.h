#pragma once

#include "base/net/Endpoint.h"

namespace vexcore {

/// Finds out whether an address accepts connections, without waiting: whoever waits polls the handle for room to write.
class ConnectProbe {
public:
    explicit ConnectProbe(const quenor::Endpoint& peer);
    ~ConnectProbe();
    ConnectProbe(const ConnectProbe&) = delete;
    ConnectProbe& operator=(const ConnectProbe&) = delete;

    /// Negative when it can't ask, and then tells why: Result::CannotMakeSocket without a socket, Result::CannotConnect
    /// without a way to the address.
    int getHandle() const { return handle_; }
    /// For one call, once there is room to write: a refused connection looks like that too.
    bool isAccepted() const;

private:
    int handle_;
};

}  // namespace vexcore
