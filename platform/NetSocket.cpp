#include "platform/NetSocket.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

namespace quenor {
namespace {

sockaddr* system(NetAddress& address) { return static_cast<sockaddr*>(address.data()); }
const sockaddr* system(const NetAddress& address) { return static_cast<const sockaddr*>(address.data()); }

int result(long value) { return value < 0 ? -errno : int(value); }

template <class Call>
int withoutInterruption(Call call) {
    int value;
    do {
        value = result(call());
    } while (value == -EINTR);
    return value;
}

template <class Value>
int setOption(int handle, int level, int name, const Value& value) {
    return result(setsockopt(handle, level, name, &value, sizeof value));
}

// The system's defaults let a socket hear groups that only others have joined, and an IPv6 one take IPv4's port.
void setCustoms(int handle, IPVersion version, bool stream) {
    if (version == IPVersion::v6) setOption(handle, IPPROTO_IPV6, IPV6_V6ONLY, 1);
    if (stream) return;
    if (version == IPVersion::v6) {
        setOption(handle, IPPROTO_IPV6, IPV6_MULTICAST_ALL, 0);
    } else {
        setOption(handle, IPPROTO_IP, IP_MULTICAST_ALL, 0);
    }
}

ip_mreqn membershipOfIPv4(const NetAddress& group, unsigned adapterIndex) {
    return {static_cast<const sockaddr_in*>(group.data())->sin_addr, {}, int(adapterIndex)};
}

ipv6_mreq membershipOfIPv6(const NetAddress& group, unsigned adapterIndex) {
    return {static_cast<const sockaddr_in6*>(group.data())->sin6_addr, adapterIndex};
}

struct OptionName {
    int level;
    int name;
};

OptionName nameOf(SocketOption option) {
    switch (option) {
        case SocketOption::reuseAddress:
            return {SOL_SOCKET, SO_REUSEADDR};
        case SocketOption::broadcast:
            return {SOL_SOCKET, SO_BROADCAST};
        case SocketOption::noDelay:
            return {IPPROTO_TCP, TCP_NODELAY};
        case SocketOption::keepAlive:
            return {SOL_SOCKET, SO_KEEPALIVE};
        case SocketOption::keepAliveIdle:
            return {IPPROTO_TCP, TCP_KEEPIDLE};
        case SocketOption::keepAliveInterval:
            return {IPPROTO_TCP, TCP_KEEPINTVL};
        case SocketOption::lossTimeout:
            return {IPPROTO_TCP, TCP_USER_TIMEOUT};
        case SocketOption::receiveBuffer:
            return {SOL_SOCKET, SO_RCVBUF};
        case SocketOption::sendBuffer:
            return {SOL_SOCKET, SO_SNDBUF};
    }
    return {};
}

}  // namespace

int openSocket(IPVersion version, bool stream) {
    const int family = version == IPVersion::v6 ? AF_INET6 : AF_INET;
    const int type = stream ? SOCK_STREAM : SOCK_DGRAM;
    const int handle = result(::socket(family, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (handle >= 0) setCustoms(handle, version, stream);
    return handle;
}

int adoptSocket(int handle) {
    const int flags = result(fcntl(handle, F_GETFL));
    return flags < 0 ? flags : result(fcntl(handle, F_SETFL, flags | O_NONBLOCK));
}

void closeSocket(int handle) { ::close(handle); }

void shutdownSocket(int handle) { ::shutdown(handle, SHUT_RDWR); }

int bindSocket(int handle, const NetAddress& local) { return result(::bind(handle, system(local), local.length())); }

int connectSocket(int handle, const NetAddress& peer) {
    const int value = result(::connect(handle, system(peer), peer.length()));
    return value == -EINTR ? -EINPROGRESS : value;  // the attempt goes on
}

int pendingSocketError(int handle) {
    int error = 0;
    socklen_t length = sizeof error;
    const int value = result(getsockopt(handle, SOL_SOCKET, SO_ERROR, &error, &length));
    return value < 0 ? value : -error;
}

int countUnansweredProbes(int handle) {
    tcp_info info{};
    socklen_t length = sizeof info;
    const int value = result(getsockopt(handle, IPPROTO_TCP, TCP_INFO, &info, &length));
    return value < 0 ? value : info.tcpi_probes;
}

int listenSocket(int handle, int backlog) { return result(::listen(handle, backlog)); }

int acceptSocket(int handle, NetAddress& peer) {
    return withoutInterruption([&] {
        socklen_t length = NetAddress::capacity;
        return ::accept4(handle, system(peer), &length, SOCK_NONBLOCK | SOCK_CLOEXEC);
    });
}

std::optional<NetAddress> localSocketAddress(int handle) {
    NetAddress address;
    socklen_t length = NetAddress::capacity;
    if (getsockname(handle, system(address), &length) < 0) return std::nullopt;
    return address;
}

int sendBytes(int handle, const void* data, std::size_t length) {
    return withoutInterruption([&] { return ::send(handle, data, length, MSG_NOSIGNAL | MSG_DONTWAIT); });
}

int receiveBytes(int handle, void* data, std::size_t size) {
    return withoutInterruption([&] { return ::recv(handle, data, size, MSG_DONTWAIT); });
}

int sendDatagram(int handle, const void* data, std::size_t length, const NetAddress& to) {
    return withoutInterruption(
        [&] { return ::sendto(handle, data, length, MSG_NOSIGNAL | MSG_DONTWAIT, system(to), to.length()); });
}

int receiveDatagram(int handle, void* data, std::size_t size, NetAddress& from) {
    const int length = withoutInterruption([&] {
        socklen_t capacity = NetAddress::capacity;
        return ::recvfrom(handle, data, size, MSG_DONTWAIT | MSG_TRUNC, system(from), &capacity);
    });
    return length > 0 && std::size_t(length) > size ? -EMSGSIZE : length;
}

int setSocketOption(int handle, SocketOption option, int value) {
    const auto [level, name] = nameOf(option);
    return setOption(handle, level, name, value);
}

int getSocketOption(int handle, SocketOption option) {
    const auto [level, name] = nameOf(option);
    int value = 0;
    socklen_t length = sizeof value;
    const int failure = result(getsockopt(handle, level, name, &value, &length));
    return failure < 0 ? failure : value;
}

int joinGroup(int handle, const NetAddress& group, unsigned adapterIndex) {
    if (group.version() == IPVersion::v6) {
        const ipv6_mreq request = membershipOfIPv6(group, adapterIndex);
        const int joined = setOption(handle, IPPROTO_IPV6, IPV6_JOIN_GROUP, request);
        if (joined < 0 || adapterIndex == 0) return joined;
        return setOption(handle, IPPROTO_IPV6, IPV6_MULTICAST_IF, int(adapterIndex));
    }
    const ip_mreqn request = membershipOfIPv4(group, adapterIndex);
    const int joined = setOption(handle, IPPROTO_IP, IP_ADD_MEMBERSHIP, request);
    if (joined < 0 || adapterIndex == 0) return joined;
    return setOption(handle, IPPROTO_IP, IP_MULTICAST_IF, request);
}

int leaveGroup(int handle, const NetAddress& group, unsigned adapterIndex) {
    if (group.version() == IPVersion::v6) {
        return setOption(handle, IPPROTO_IPV6, IPV6_LEAVE_GROUP, membershipOfIPv6(group, adapterIndex));
    }
    return setOption(handle, IPPROTO_IP, IP_DROP_MEMBERSHIP, membershipOfIPv4(group, adapterIndex));
}

}  // namespace quenor
