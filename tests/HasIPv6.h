#pragma once

#include "base/net/QNSocket.h"

namespace quenor {

/// Many containers have none, so that its tests can't talk there.
inline bool hasIPv6() {
    QNSocket socket(IPVersion::v6, SocketType::datagram);
    return socket.open() && socket.bind({"::1", 0, IPVersion::v6});
}

}  // namespace quenor
