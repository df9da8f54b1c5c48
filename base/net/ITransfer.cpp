#include "base/net/ITransfer.h"

namespace quenor {

int ITransfer::bind(const Endpoint& local) {
    if (!isOpen()) return -4;
    return socket_.bind(local) ? 0 : -203;
}

int ITransfer::connectTimed(const Endpoint& peer, int timeoutMs) {
    if (!isOpen()) return -4;
    return socket_.connect(peer, timeoutMs) ? 0 : -204;
}

}  // namespace quenor
