#include "vexcore/central/ConnectProbe.h"

#include <cerrno>
#include <utility>

#include "platform/NetSocket.h"

namespace vexcore {
namespace {

constexpr int noSocket = -202;
constexpr int noWay = -204;

}  // namespace

ConnectProbe::ConnectProbe(const quenor::Endpoint& peer) : handle_(noWay) {
    const auto address = quenor::NetAddress::parse(peer.address, peer.port, peer.version);
    if (!address) return;
    handle_ = quenor::openSocket(peer.version, true);
    if (handle_ < 0) {
        handle_ = noSocket;
        return;
    }
    const int result = quenor::connectSocket(handle_, *address);
    if (result != 0 && result != -EINPROGRESS) quenor::closeSocket(std::exchange(handle_, noWay));
}

ConnectProbe::~ConnectProbe() {
    if (handle_ >= 0) quenor::closeSocket(handle_);
}

bool ConnectProbe::isAccepted() const { return quenor::pendingSocketError(handle_) == 0; }

}  // namespace vexcore
