/*
 * Joins a socket to multicast groups and sets its options. A join looks up the index of the
 * adapter that has a given or bound address, and joinBy() hands that index to the system together
 * with the parsed group; index 0 means that no adapter is chosen yet. The setters of system
 * options end in setOption(), where attempt() makes the call and a negative result becomes false.
 */
#include <algorithm>

#include "base/net/QNSocket.h"
#include "platform/Adapter.h"
#include "platform/NetSocket.h"

namespace quenor {
namespace {

// Without a route for groups the system chooses no adapter, as on a computer that is wired to nothing but cameras.
unsigned firstEthernetAdapter(IPVersion version) {
    const auto serves = [=](const NetAddress& address) { return address.version() == version; };
    for (const Adapter& adapter : listAdapters()) {
        if (adapter.kind == Adapter::Kind::ethernet && std::ranges::any_of(adapter.addresses, serves)) {
            return adapter.index;
        }
    }
    return 0;
}

}  // namespace

// Index 0 is a failure here: leaving the choice to the system could join by an adapter that the
// caller didn't name.
bool QNSocket::joinMulticastGroup(const Endpoint& group, const std::string& interfaceAddress) {
    auto local = NetAddress::parse(interfaceAddress, 0, version_);
    // The address names an adapter. A group may have the other IP version.
    if (!local)
        local = NetAddress::parse(interfaceAddress, 0, version_ == IPVersion::v4 ? IPVersion::v6 : IPVersion::v4);
    const unsigned adapter = local ? adapterWith(*local) : 0;
    return adapter != 0 && joinBy(adapter, group);
}

bool QNSocket::joinMulticastGroup(const Endpoint& group) {
    const auto local = localSocketAddress(getHandle());
    const unsigned bound = local ? adapterWith(*local) : 0;
    if (joinBy(bound, group)) return true;
    // Only a socket without a known adapter gets a second try. One that is bound to an adapter's
    // address stays with that adapter, even if the join fails.
    const unsigned other = bound == 0 ? firstEthernetAdapter(version_) : 0;
    return other != 0 && joinBy(other, group);
}

bool QNSocket::joinBy(unsigned adapter, const Endpoint& group) {
    const auto address = NetAddress::parse(group.address, group.port, version_);
    if (!address) return false;
    // Without a chosen adapter the zone in the group's own address decides.
    if (adapter == 0) adapter = address->zone();
    return attempt("setsockopt", [&](int handle) { return joinGroup(handle, *address, adapter); }) >= 0;
}

// Reuse must be set before bind(), or the port can't be shared with others that listen to the
// group. The && chain keeps that order and stops at the first failure.
bool QNSocket::bindMulticast(const Endpoint& group, const std::string& interfaceAddress) {
    return setReuseAddress(true) && bind(Endpoint::any(version_, group.port)) &&
           joinMulticastGroup(group, interfaceAddress);
}

bool QNSocket::bindMulticast(const Endpoint& group) {
    return setReuseAddress(true) && bind(Endpoint::any(version_, group.port)) && joinMulticastGroup(group);
}

bool QNSocket::setOption(SocketOption option, int value) {
    return attempt("setsockopt", [=](int handle) { return setSocketOption(handle, option, value); }) >= 0;
}

bool QNSocket::setReuseAddress(bool on) { return setOption(SocketOption::reuseAddress, on); }
bool QNSocket::setBroadcast(bool on) { return setOption(SocketOption::broadcast, on); }
bool QNSocket::setNoDelay() { return setOption(SocketOption::noDelay, 1); }
bool QNSocket::setLossTimeout(int milliseconds) { return setOption(SocketOption::lossTimeout, milliseconds); }
bool QNSocket::setRecvBufferSize(int bytes) { return setOption(SocketOption::receiveBuffer, bytes); }
bool QNSocket::setSendBufferSize(int bytes) { return setOption(SocketOption::sendBuffer, bytes); }
int QNSocket::getRecvBufferSize() { return getSocketOption(getHandle(), SocketOption::receiveBuffer); }
int QNSocket::getSendBufferSize() { return getSocketOption(getHandle(), SocketOption::sendBuffer); }
bool QNSocket::hasNoPendingError() { return pendingSocketError(getHandle()) == 0; }

// Keep-alive is switched on first, then timed. If a later step fails, the earlier ones stay set.
bool QNSocket::setKeepAlive(int idleSeconds, int intervalSeconds) {
    return setOption(SocketOption::keepAlive, 1) && setOption(SocketOption::keepAliveIdle, idleSeconds) &&
           setOption(SocketOption::keepAliveInterval, intervalSeconds);
}

// Makes no system call: the flag is stored even without an open handle, and the result only tells
// whether there is one.
bool QNSocket::setNonBlocking(bool on) {
    nonBlocking_ = on;
    return getHandle() >= 0;
}

}  // namespace quenor
