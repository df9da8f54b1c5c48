#include "base/net/ITransfer.h"

#include "base/Results.h"

namespace quenor {

int ITransfer::bind(const Endpoint& local) {
    if (!isOpen()) return Result::NullPointer;
    return socket_.bind(local) ? 0 : Result::CannotBind;
}

int ITransfer::connectTimed(const Endpoint& peer, int timeoutMs) {
    if (!isOpen()) return Result::NullPointer;
    return socket_.connect(peer, timeoutMs) ? 0 : Result::CannotConnect;
}

}  // namespace quenor
