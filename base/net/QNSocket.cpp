#include "base/net/QNSocket.h"

#include <algorithm>
#include <cerrno>
#include <new>
#include <system_error>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/net/SslChannel.h"
#include "base/net/SslCtxManager.h"
#include "base/net/TlsRemainder.h"
#include "base/thread/WithinMemory.h"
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

/// An open socket. Each call holds it until it returns: a close() from another thread must not free TLS under a read,
/// or let the system give the handle's number to somebody else meanwhile.
struct QNSocket::Connection {
    explicit Connection(int number) : handle(number) {}
    ~Connection() {
        closeSsl();
        if (handle >= 0 && !givenAway) closeSocket(handle);
    }
    void closeSsl() {
        // Newer devices send what a session needs only after the handshake, so it is kept now.
        if (ssl) withinMemory("a TLS session", [&] { SslCtxManager::getInstance().storeSession(peer, ssl->get()); });
        ssl.reset();
    }

    const int handle;
    std::atomic<bool> givenAway{false};
    std::atomic<bool> closed{false};
    std::atomic<int> errorLatch{0};
    Endpoint peer;
    std::unique_ptr<SslChannel> ssl;
    std::optional<TlsRemainder> afterSsl;  // the receiving thread's
};

QNSocket::QNSocket(IPVersion version, SocketType type)
    : version_(version), type_(type), none_(std::make_shared<Connection>(-1)), connection_(none_) {}

QNSocket::~QNSocket() { close(); }

std::shared_ptr<QNSocket::Connection> QNSocket::current() const {
    const std::lock_guard guard(mutex_);
    return connection_;
}

// Answers the previous one.
std::shared_ptr<QNSocket::Connection> QNSocket::replace(std::shared_ptr<Connection> next) {
    const std::lock_guard guard(mutex_);
    return std::exchange(connection_, std::move(next));
}

std::shared_ptr<QNSocket::Connection> QNSocket::own(int handle) try {
    return std::make_shared<Connection>(handle);
} catch (const std::bad_alloc&) {
    closeSocket(handle);
    throw;
}

bool QNSocket::open() {
    close();
    const int handle = openSocket(version_, type_ == SocketType::stream);
    if (handle < 0) {
        reportSocketError("open", -handle);
        return false;
    }
    replace(own(handle));
    if (type_ == SocketType::stream) {
        setNoDelay();
        setKeepAlive(3, 3);
    }
    return true;
}

void QNSocket::close() {
    const auto last = replace(none_);
    if (last->handle < 0 || last.use_count() == 1) return;
    last->closed = true;
    shutdownSocket(last->handle);  // others are in a call, and the last of them closes it
}

int QNSocket::getHandle() const { return current()->handle; }

void QNSocket::setHandle(int handle) {
    if (handle >= 0) adoptSocket(handle);
    replace(handle >= 0 ? std::make_shared<Connection>(handle) : none_)->givenAway = true;
}

void QNSocket::interrupt() {
    interrupted_ = true;
    if (const auto connection = current(); connection->handle >= 0) shutdownSocket(connection->handle);
}

bool QNSocket::isEnded(const Connection& connection) const { return interrupted_ || connection.closed; }

int QNSocket::usableHandle(const Connection& connection) const {
    return isEnded(connection) || connection.errorLatch != 0 ? -1 : connection.handle;
}

// Passes on the result of a system call. On a stream socket a lasting error closes the way to further calls.
int QNSocket::checked(Connection& connection, const char* call, int result) {
    if (isEnded(connection)) return -ECANCELED;
    if (result < 0 && reportSocketError(call, -result) && type_ == SocketType::stream) connection.errorLatch = -result;
    return result;
}

int QNSocket::attempt(const char* name, const std::function<int(int handle)>& call) {
    const auto connection = current();
    return checked(*connection, name, call(usableHandle(*connection)));
}

bool QNSocket::reportSocketError(const char* call, int error) {
    if (interrupted_ || isHarmless(error)) return false;
    DebugPrinter::print(1, "socket error!! errorno=%d(%s),func=%s,pid=%d,socket=%d\n", error,
                        std::generic_category().message(error).c_str(), call, processId(), getHandle());
    return true;
}

int QNSocket::waitFor(const Connection& connection, bool toWrite, int timeoutMs) {
    if (connection.handle < 0 || isEnded(connection)) return failed;
    PollItem item{connection.handle, toWrite};
    const int count = pollItems({&item, 1}, timeoutMs);
    if (count < 0) reportSocketError("poll", -count);
    if (count < 0 || isEnded(connection)) return failed;
    return count == 0 ? timedOut : 0;
}

int QNSocket::waitReadable(int timeoutMs) {
    const auto connection = current();
    if (connection->ssl && connection->ssl->holdsData() && !isEnded(*connection)) return 0;
    return waitFor(*connection, false, timeoutMs);
}

int QNSocket::waitWritable(int timeoutMs) { return waitFor(*current(), true, timeoutMs); }

std::optional<Endpoint> QNSocket::getLocalAddress() {
    const auto address = localSocketAddress(current()->handle);
    if (!address) return std::nullopt;
    return Endpoint::of(*address);
}

bool QNSocket::bind(const Endpoint& local) {
    const auto address = NetAddress::parse(local.address, local.port, version_);
    return address && attempt("bind", [&](int handle) { return bindSocket(handle, *address); }) >= 0;
}

bool QNSocket::connect(const Endpoint& peer, int timeoutMs) {
    const auto address = NetAddress::parse(peer.address, peer.port, version_);
    if (!address) return false;
    if (timeoutMs >= 0) connectTimeoutMs_ = timeoutMs;
    const auto connection = current();
    int result = connectSocket(usableHandle(*connection), *address);
    if (result == -EINPROGRESS) result = finishConnect(*connection, timeoutMs);
    if (checked(*connection, "connect", result) < 0) return false;
    address_ = Endpoint::of(*address);
    return true;
}

// An attempt that ran out of time goes on in the system, so the socket is of no more use: a lasting error.
int QNSocket::finishConnect(const Connection& connection, int timeoutMs) {
    const int waited = waitFor(connection, true, timeoutMs);
    return waited == 0 ? pendingSocketError(connection.handle) : waited == timedOut ? -ETIMEDOUT : -ECANCELED;
}

bool QNSocket::listen(int backlog) {
    return attempt("listen", [=](int handle) { return listenSocket(handle, backlog); }) >= 0;
}

int QNSocket::accept(QNSocket& connection, int timeoutMs) {
    const auto listener = current();
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        if (const int waited = waitFor(*listener, false, deadline.left()); waited != 0) return waited;
        NetAddress peer;
        const int handle = acceptSocket(listener->handle, peer);
        if (handle >= 0) {
            connection.takeOver(handle, Endpoint::of(peer));
            return 0;
        }
        if (handle == -EAGAIN || handle == -ECONNABORTED) continue;  // the caller has left again
        reportSocketError("accept", -handle);
        waitFor(*listener, true, 100);  // out of handles, for instance: the caller is still there; a loop must not spin
        return failed;
    }
}

void QNSocket::takeOver(int handle, const Endpoint& peer) {
    close();
    replace(own(handle));
    version_ = peer.version;
    address_ = peer;
}

int QNSocket::sendNow(Connection& connection, const void* data, int length, bool& waitsToWrite) {
    if (!data || length < 0) return failed;
    if (connection.ssl) return isEnded(connection) ? failed : connection.ssl->write(data, length, waitsToWrite);
    waitsToWrite = true;
    const int count = checked(connection, "send", sendBytes(usableHandle(connection), data, std::size_t(length)));
    return count == -EAGAIN ? wouldBlock : std::max(count, failed);
}

int QNSocket::recvNow(Connection& connection, void* data, int size, bool& waitsToWrite) {
    if (!data || size <= 0) return failed;
    if (connection.ssl) return isEnded(connection) ? failed : connection.ssl->read(data, size, waitsToWrite);
    waitsToWrite = false;
    PollDeadline now(0);
    do {
        const int count = checked(connection, "recv", receiveBytes(usableHandle(connection), data, std::size_t(size)));
        if (count == -EAGAIN) return wouldBlock;
        if (count <= 0) return failed;
        if (!connection.afterSsl) return count;
        const std::size_t left = connection.afterSsl->strip(static_cast<char*>(data), std::size_t(count));
        if (left > 0) return int(left);
    } while (now.allowsAnother());
    return wouldBlock;
}

int QNSocket::sendNonBlocking(const void* data, int length) {
    const auto connection = current();
    int sent = 0;
    do {  // TLS takes no more than a record at a time
        bool waitsToWrite;
        const int count = sendNow(*connection, static_cast<const char*>(data) + sent, length - sent, waitsToWrite);
        if (count < 0) return count == wouldBlock && sent > 0 ? sent : count;
        sent += count;
    } while (sent < length);
    return sent;
}

int QNSocket::send(const void* data, int length, int timeoutMs) {
    const auto connection = current();
    const PollDeadline deadline(timeoutMs > 0 ? timeoutMs : -1);
    int sent = 0;
    while (sent < length) {
        bool waitsToWrite;
        int count = sendNow(*connection, static_cast<const char*>(data) + sent, length - sent, waitsToWrite);
        if (count == wouldBlock) count = waitFor(*connection, waitsToWrite, deadline.left());
        if (count < 0) return count == timedOut && sent > 0 ? sent : count;
        sent += count;
    }
    return sent;
}

int QNSocket::recv(void* data, int size, int timeoutMs) {
    const auto connection = current();
    PollDeadline deadline(timeoutMs);
    for (;;) {
        bool waitsToWrite;
        const int count = recvNow(*connection, data, size, waitsToWrite);
        if (count != wouldBlock) return count;
        const bool mayHaveMore = timeoutMs != 0 || connection->ssl;  // behind what TLS says by itself
        if (!mayHaveMore || !deadline.allowsAnother()) return timedOut;
        if (const int waited = waitFor(*connection, waitsToWrite, deadline.left()); waited != 0) return waited;
    }
}

int QNSocket::recv(void* data, int size) {
    if (!nonBlocking_) return recv(data, size, -1);
    bool waitsToWrite;
    return recvNow(*current(), data, size, waitsToWrite);
}

int QNSocket::sendTo(const void* data, int length, const NetAddress& to) {
    if (!data || length <= 0) return failed;
    const auto connection = current();
    for (;;) {
        const int result = sendDatagram(usableHandle(*connection), data, std::size_t(length), to);
        const int count = checked(*connection, "sendto", result);
        if (count != -EAGAIN) return std::max(count, failed);
        if (waitFor(*connection, true, -1) != 0) return failed;
    }
}

int QNSocket::sendTo(const void* data, int length, const Endpoint& to) {
    const auto address = NetAddress::parse(to.address, to.port, version_);
    return address ? sendTo(data, length, *address) : failed;
}

int QNSocket::recvFrom(void* data, int size, NetAddress& from, int timeoutMs) {
    if (!data || size <= 0) return failed;
    const auto connection = current();
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        const int result = receiveDatagram(usableHandle(*connection), data, std::size_t(size), from);
        const int count = checked(*connection, "recvfrom", result);
        if (count != -EAGAIN) return std::max(count, failed);
        if (const int waited = waitFor(*connection, false, deadline.left()); waited != 0) return waited;
    }
}

int QNSocket::recvFrom(void* data, int size, Endpoint* from, int timeoutMs) {
    NetAddress sender;
    const int count = recvFrom(data, size, sender, timeoutMs);
    if (count >= 0 && from) *from = Endpoint::of(sender);
    return count;
}

bool QNSocket::isSecured() const { return current()->ssl != nullptr; }

bool QNSocket::sslConnect() { return isSecured() || startSsl(SslSide::client, connectTimeoutMs_); }

bool QNSocket::sslAccept(int timeoutMs) { return isSecured() || startSsl(SslSide::server, timeoutMs); }

bool QNSocket::startSsl(SslSide side, int timeoutMs) {
    SslCtxManager& manager = SslCtxManager::getInstance();
    const bool isClient = side == SslSide::client;
    const auto context = isClient ? manager.getClientCtx() : manager.getServerCtx();
    const auto connection = current();
    auto channel = context ? std::make_unique<SslChannel>(*context, connection->handle, side) : nullptr;
    if (channel && isClient) manager.reuseSession(address_, channel->get());
    if (!channel || !handshake(*connection, *channel, timeoutMs)) {
        connection->errorLatch = EPROTO;  // a caller that overlooks the failure must not go on in the clear
        return false;
    }
    connection->peer = address_;
    connection->ssl = std::move(channel);
    return true;
}

bool QNSocket::handshake(const Connection& connection, SslChannel& channel, int timeoutMs) {
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        bool waitsToWrite;
        const int result = channel.handshake(waitsToWrite);
        if (result != wouldBlock) return result == 0;
        if (waitFor(connection, waitsToWrite, deadline.left()) != 0) return false;
    }
}

void QNSocket::closeSsl() {
    const auto connection = current();
    if (!connection->ssl) return;
    connection->ssl->leave();
    connection->closeSsl();
    connection->afterSsl.emplace();
}

}  // namespace quenor
