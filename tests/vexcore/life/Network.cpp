// The functions of the C library by which programs talk to one another. On a simulated machine a port is the name of a
// local socket: what is sent there has arrived when the call returns, while a real network takes its own time.

#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cstddef>
#include <cstdio>

#include "tests/vexcore/life/SystemCall.h"
#include "tests/vexcore/life/Threads.h"

using namespace life;

namespace {

/// Calls one of the functions that take a handle and an address.
int callWith(long number, int handle, const sockaddr* address, socklen_t length) {
    sockaddr_un place{AF_UNIX, ""};
    if (isSimulated() && address->sa_family == AF_INET) {
        const int port = ntohs(reinterpret_cast<const sockaddr_in*>(address)->sin_port);
        // Behind a zero it is no file.
        length = offsetof(sockaddr_un, sun_path) + 1 +
                 std::snprintf(place.sun_path + 1, sizeof place.sun_path - 1, "port %d", port);
        address = reinterpret_cast<const sockaddr*>(&place);
    }
    return static_cast<int>(answer(systemCall(number, handle, reinterpret_cast<long>(address), length)));
}

/// Others may have waited for what was just done.
template <class Result>
Result told(Result result) {
    if (!isSimulated()) return result;
    const int error = errno;
    callNetwork();
    errno = error;
    return result;
}

bool isSocket(int handle) {
    int type = 0;
    socklen_t length = sizeof type;
    return systemCall(SYS_getsockopt, handle, SOL_SOCKET, SO_TYPE, reinterpret_cast<long>(&type),
                      reinterpret_cast<long>(&length)) == 0;
}

}  // namespace

#pragma GCC visibility push(default)
extern "C" {

int socket(int family, int type, int protocol) noexcept {
    const bool isStream = isSimulated() && family == AF_INET && (type & SOCK_STREAM) != 0;
    return static_cast<int>(answer(systemCall(SYS_socket, isStream ? AF_UNIX : family, type, protocol)));
}
int setsockopt(int handle, int level, int name, const void* value, socklen_t length) noexcept {
    if (isSimulated()) return 0;  // which are those of real networks
    return static_cast<int>(
        answer(systemCall(SYS_setsockopt, handle, level, name, reinterpret_cast<long>(value), length)));
}
int bind(int handle, const sockaddr* address, socklen_t length) noexcept {
    return callWith(SYS_bind, handle, address, length);
}
int connect(int handle, const sockaddr* address, socklen_t length) {
    return told(callWith(SYS_connect, handle, address, length));
}
ssize_t send(int handle, const void* data, size_t length, int flags) {
    return told(answer(systemCall(SYS_sendto, handle, reinterpret_cast<long>(data), length, flags)));
}
int shutdown(int handle, int how) noexcept {
    return told(static_cast<int>(answer(systemCall(SYS_shutdown, handle, how))));
}
int close(int handle) {
    const bool matters = isSimulated() && isSocket(handle);
    const int result = static_cast<int>(answer(systemCall(SYS_close, handle)));
    return matters ? told(result) : result;
}
int eventfd_write(int handle, eventfd_t value) {
    return told(answer(systemCall(SYS_write, handle, reinterpret_cast<long>(&value), sizeof value)) < 0 ? -1 : 0);
}

int poll(pollfd* handles, nfds_t count, int timeout) {
    const auto ask = [=](int patience) {
        return static_cast<int>(answer(systemCall(SYS_poll, reinterpret_cast<long>(handles), count, patience)));
    };
    if (!isSimulated()) return ask(timeout);
    const std::int64_t due = timeout < 0 ? Forever : machine->steady + timeout * std::int64_t{1000};
    while (true) {
        const int result = ask(0);
        if (result != 0 || machine->steady >= due) return result;
        // Nobody tells that he has read something, and so made room for more.
        const bool writes =
            std::any_of(handles, handles + count, [](const pollfd& each) { return each.events & POLLOUT; });
        waitForNetwork([&] { return ask(0) != 0; }, writes ? std::min(due, machine->steady + 10'000) : due);
    }
}

}  // extern "C"
#pragma GCC visibility pop
