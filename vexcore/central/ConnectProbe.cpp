#include "vexcore/central/ConnectProbe.h"

#include <cerrno>
#include <utility>

#include "platform/NetSocket.h"
#include "vexcore/Results.h"

namespace vexcore {

ConnectProbe::ConnectProbe(const quenor::Endpoint& peer) : handle_(Result::CannotConnect) {
    const auto address = quenor::NetAddress::parse(peer.address, peer.port, peer.version);
    if (!address) return;
    handle_ = quenor::openSocket(peer.version, true);
    if (handle_ < 0) {
        handle_ = Result::CannotMakeSocket;
        return;
    }
    const int result = quenor::connectSocket(handle_, *address);
    if (result != 0 && result != -EINPROGRESS) quenor::closeSocket(std::exchange(handle_, Result::CannotConnect));
}

ConnectProbe::~ConnectProbe() {
    if (handle_ >= 0) quenor::closeSocket(handle_);
}

bool ConnectProbe::isAccepted() const { return quenor::pendingSocketError(handle_) == 0; }

}  // namespace vexcore
