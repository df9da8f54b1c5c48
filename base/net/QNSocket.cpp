#include "base/net/QNSocket.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "base/log/DebugPrinter.h"
#include "base/net/SslChannel.h"
#include "base/net/SslCtxManager.h"
#include "platform/NetSocket.h"
#include "platform/Poll.h"
#include "platform/Program.h"

namespace quenor {
namespace {

// No reason to report anything or to refuse further calls: everyday ends of a connection, an address in use, calls that
// came too early, and those that were refused already.
bool isHarmless(int error) {
    constexpr int harmless[] = {EADDRINUSE, ECONNRESET, EPIPE, ENOENT, EAGAIN, EINPROGRESS, EINTR, EBADF};
    return std::ranges::find(harmless, error) != std::end(harmless);
}

}  // namespace

QNSocket::QNSocket(IPVersion version, SocketType type) : version_(version), type_(type) {}

QNSocket::~QNSocket() { close(); }

bool QNSocket::open() {
    close();
    const int handle = openSocket(version_, type_ == SocketType::stream);
    if (handle < 0) {
        reportSocketError("open", -handle);
        return false;
    }
    setHandle(handle);
    if (type_ == SocketType::stream) {
        setNoDelay();
        setKeepAlive(3, 3);
    }
    return true;
}

void QNSocket::close() {
    const int handle = handle_;
    setHandle(-1);
    if (handle >= 0) closeSocket(handle);
}

void QNSocket::setHandle(int handle) {
    closeSsl();
    if (handle >= 0) adoptSocket(handle);
    const std::lock_guard guard(handleMutex_);
    handle_ = handle;
    errorLatch_ = 0;
}

void QNSocket::interrupt() {
    const std::lock_guard guard(handleMutex_);
    interrupted_ = true;
    if (handle_ >= 0) shutdownSocket(handle_);
}

// Passes on the result of a system call. On a stream socket a lasting error closes the way to further calls.
int QNSocket::checked(const char* call, int result) {
    if (interrupted_) return -ECANCELED;
    if (result < 0 && reportSocketError(call, -result) && type_ == SocketType::stream) errorLatch_ = -result;
    return result;
}

bool QNSocket::reportSocketError(const char* call, int error) {
    if (interrupted_ || isHarmless(error)) return false;
    DebugPrinter::print(1, "socket error!! errorno=%d(%s),func=%s,pid=%d,socket=%d\n", error,
                        std::generic_category().message(error).c_str(), call, processId(), handle_);
    return true;
}

int QNSocket::waitFor(bool toWrite, int timeoutMs) {
    if (handle_ < 0 || interrupted_) return failed;
    PollItem item{handle_, toWrite};
    const int count = pollItems({&item, 1}, timeoutMs);
    if (count < 0) reportSocketError("poll", -count);
    if (count < 0 || interrupted_) return failed;
    return count == 0 ? timedOut : 0;
}

int QNSocket::waitReadable(int timeoutMs) {
    return ssl_ && ssl_->holdsData() && !interrupted_ ? 0 : waitFor(false, timeoutMs);
}

int QNSocket::waitWritable(int timeoutMs) { return waitFor(true, timeoutMs); }

std::optional<Endpoint> QNSocket::getLocalAddress() {
    const auto address = localSocketAddress(handle_);
    if (!address) return std::nullopt;
    return Endpoint::of(*address);
}

bool QNSocket::bind(const Endpoint& local) {
    const auto address = NetAddress::parse(local.address, local.port, version_);
    return address && checked("bind", bindSocket(usableHandle(), *address)) >= 0;
}

bool QNSocket::connect(const Endpoint& peer, int timeoutMs) {
    const auto address = NetAddress::parse(peer.address, peer.port, version_);
    if (!address) return false;
    if (timeoutMs >= 0) connectTimeoutMs_ = timeoutMs;
    int result = connectSocket(usableHandle(), *address);
    if (result == -EINPROGRESS) result = finishConnect(timeoutMs);
    if (checked("connect", result) < 0) return false;
    address_ = Endpoint::of(*address);
    return true;
}

// An attempt that ran out of time goes on in the system, so the socket is of no more use: a lasting error.
int QNSocket::finishConnect(int timeoutMs) {
    const int waited = waitFor(true, timeoutMs);
    return waited == 0 ? pendingSocketError(handle_) : waited == timedOut ? -ETIMEDOUT : -ECANCELED;
}

bool QNSocket::listen(int backlog) { return checked("listen", listenSocket(usableHandle(), backlog)) >= 0; }

int QNSocket::accept(QNSocket& connection, int timeoutMs) {
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        if (const int waited = waitFor(false, deadline.left()); waited != 0) return waited;
        NetAddress peer;
        const int handle = acceptSocket(handle_, peer);
        if (handle >= 0) {
            connection.takeOver(handle, Endpoint::of(peer));
            return 0;
        }
        if (handle == -EAGAIN || handle == -ECONNABORTED) continue;  // the caller has left again
        reportSocketError("accept", -handle);
        waitFor(true, 100);  // out of handles, for instance: the caller is still there, and a loop must not spin
        return failed;
    }
}

void QNSocket::takeOver(int handle, const Endpoint& peer) {
    close();
    setHandle(handle);
    version_ = peer.version;
    address_ = peer;
}

int QNSocket::sendNonBlocking(const void* data, int length) {
    if (!data || length < 0) return failed;
    if (ssl_) return interrupted_ ? failed : ssl_->write(data, length);
    const int count = checked("send", sendBytes(usableHandle(), data, std::size_t(length)));
    return count == -EAGAIN ? wouldBlock : std::max(count, failed);
}

int QNSocket::recvNonBlocking(void* data, int size) {
    if (!data || size <= 0) return failed;
    if (ssl_) return interrupted_ ? failed : ssl_->read(data, size);
    const int count = checked("recv", receiveBytes(usableHandle(), data, std::size_t(size)));
    if (count == -EAGAIN) return wouldBlock;
    return count > 0 ? count : failed;
}

int QNSocket::send(const void* data, int length, int timeoutMs) {
    const PollDeadline deadline(timeoutMs > 0 ? timeoutMs : -1);
    int sent = 0;
    while (sent < length) {
        int count = sendNonBlocking(static_cast<const char*>(data) + sent, length - sent);
        if (count == wouldBlock) count = waitFor(!ssl_ || ssl_->waitsToWrite(), deadline.left());
        if (count < 0) return count == timedOut && sent > 0 ? sent : count;
        sent += count;
    }
    return sent;
}

int QNSocket::recv(void* data, int size, int timeoutMs) {
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        const int count = recvNonBlocking(data, size);
        if (count != wouldBlock) return count;
        const int waited = waitFor(ssl_ && ssl_->waitsToWrite(), deadline.left());
        if (waited != 0) return waited;
    }
}

int QNSocket::recv(void* data, int size) { return nonBlocking_ ? recvNonBlocking(data, size) : recv(data, size, -1); }

int QNSocket::sendTo(const void* data, int length, const Endpoint& to) {
    const auto address = NetAddress::parse(to.address, to.port, version_);
    if (!address || !data || length <= 0) return failed;
    for (;;) {
        const int count = checked("sendto", sendDatagram(usableHandle(), data, std::size_t(length), *address));
        if (count != -EAGAIN) return std::max(count, failed);
        if (waitWritable(-1) != 0) return failed;
    }
}

int QNSocket::recvFrom(void* data, int size, Endpoint* from, int timeoutMs) {
    if (!data || size <= 0) return failed;
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        NetAddress sender;
        const int count = checked("recvfrom", receiveDatagram(usableHandle(), data, std::size_t(size), sender));
        if (count >= 0 && from) *from = Endpoint::of(sender);
        if (count != -EAGAIN) return std::max(count, failed);
        if (const int waited = waitFor(false, deadline.left()); waited != 0) return waited;
    }
}

bool QNSocket::sslConnect() { return ssl_ || startSsl(SslSide::client, connectTimeoutMs_); }

bool QNSocket::sslAccept(int timeoutMs) { return ssl_ || startSsl(SslSide::server, timeoutMs); }

bool QNSocket::startSsl(SslSide side, int timeoutMs) {
    SslCtxManager& manager = SslCtxManager::getInstance();
    const bool isClient = side == SslSide::client;
    const auto context = isClient ? manager.getClientCtx() : manager.getServerCtx();
    auto channel = context ? std::make_unique<SslChannel>(*context, handle_, side) : nullptr;
    if (channel && isClient) manager.reuseSession(address_, channel->get());
    if (channel && handshake(*channel, timeoutMs)) {
        ssl_ = std::move(channel);
    } else {
        errorLatch_ = EPROTO;  // a caller that overlooks the failure must not go on in the clear
    }
    return isSecured();
}

bool QNSocket::handshake(SslChannel& channel, int timeoutMs) {
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        const int result = channel.handshake();
        if (result != wouldBlock) return result == 0;
        if (waitFor(channel.waitsToWrite(), deadline.left()) != 0) return false;
    }
}

void QNSocket::closeSsl() {
    // Newer devices send what a session needs only after the handshake, so it is kept now.
    if (ssl_) SslCtxManager::getInstance().storeSession(address_, ssl_->get());
    ssl_.reset();
}

}  // namespace quenor
