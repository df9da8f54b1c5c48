#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "base/net/Endpoint.h"

namespace quenor {

class SslChannel;
enum class SslSide;
enum class SocketOption;

enum class SocketType { stream = 1, datagram = 2 };

/// A TCP or UDP socket; a connected TCP socket can be switched to TLS, and sends and receives then go through it.
/// One thread at a time uses a socket. Only interrupt() is for any thread: it ends whatever that one waits for.
///
/// Time-outs are milliseconds; a negative one waits without limit. Calls that count answer the number of bytes or one
/// of the codes below. After a lasting error a stream socket refuses further calls until it is opened again.
class QNSocket {
public:
    static constexpr int failed = -1;  ///< an error, the peer has closed, or interrupted
    static constexpr int timedOut = -2;
    static constexpr int wouldBlock = -3;

    QNSocket(IPVersion version, SocketType type);
    ~QNSocket();
    QNSocket(const QNSocket&) = delete;
    QNSocket& operator=(const QNSocket&) = delete;

    bool open();
    void close();

    /// Ends the wait that another thread is in and every later one, at once; also after the socket was closed and
    /// opened anew, so that a thread which keeps reconnecting stops too.
    void interrupt();
    /// Allows waits again, from the next open() on.
    void resume() { interrupted_ = false; }

    int getHandle() const { return handle_; }
    /// Takes over an open socket; -1 gives the present one away without closing it.
    void setHandle(int handle);

    IPVersion getIPProtoVer() const { return version_; }
    /// The peer after connect() or accept().
    const Endpoint& getAddress() const { return address_; }
    std::optional<Endpoint> getLocalAddress();

    bool bind(const Endpoint& local);
    bool connect(const Endpoint& peer, int timeoutMs = -1);
    bool listen(int backlog);
    /// Fills another socket with the next connection: 0, failed or timedOut.
    int accept(QNSocket& connection, int timeoutMs);

    /// Sends everything within the time-out (zero or less: no limit). The count is short when time ran out half-way:
    /// whoever sends messages must then give the connection up.
    int send(const void* data, int length, int timeoutMs);
    /// Sends what fits without waiting. Over TLS, bytes that found no room must be sent again before any others.
    int sendNonBlocking(const void* data, int length);
    /// What has arrived, as soon as there is anything.
    int recv(void* data, int size, int timeoutMs);
    /// The same without a time-out: waits, or answers wouldBlock after setNonBlocking(true).
    int recv(void* data, int size);

    /// One datagram.
    int sendTo(const void* data, int length, const Endpoint& to);
    /// One datagram; one that is larger than size is dropped and counts as failed.
    int recvFrom(void* data, int size, Endpoint* from, int timeoutMs);

    /// 0, failed or timedOut.
    int waitReadable(int timeoutMs);
    int waitWritable(int timeoutMs);

    /// Joins a group on the adapter that has the local address interfaceAddress, and sends to groups leave by it too.
    /// An IPv6 socket then hears the group on the other adapters as well where other sockets have joined it.
    bool joinMulticastGroup(const Endpoint& group, const std::string& interfaceAddress);
    /// The same on the adapter whose address the socket is bound to, otherwise on the one that the system chooses.
    bool joinMulticastGroup(const Endpoint& group);
    /// Binds the group's port and joins. A socket hears groups only when it is bound to every address, as it is here.
    bool bindMulticast(const Endpoint& group, const std::string& interfaceAddress);
    bool bindMulticast(const Endpoint& group);

    bool setReuseAddress(bool on);
    bool setBroadcast(bool on);
    bool setNonBlocking(bool on);
    bool setNoDelay();
    bool setKeepAlive(int idleSeconds, int intervalSeconds);
    bool setRecvBufferSize(int bytes);
    bool setSendBufferSize(int bytes);
    int getRecvBufferSize();
    int getSendBufferSize();
    bool hasNoPendingError();

    /// Client's side of TLS; a silent peer ends it with the time-out of connect(). The peer's certificate is checked as
    /// the settings say.
    bool sslConnect();
    bool sslAccept(int timeoutMs);
    void closeSsl();
    bool isSecured() const { return ssl_ != nullptr; }

private:
    int usableHandle() const { return interrupted_ || errorLatch_ != 0 ? -1 : handle_; }
    int checked(const char* call, int result);
    bool reportSocketError(const char* call, int error);
    int waitFor(bool toWrite, int timeoutMs);
    int finishConnect(int timeoutMs);
    void takeOver(int handle, const Endpoint& peer);
    int recvNonBlocking(void* data, int size);
    bool joinBy(unsigned adapter, const Endpoint& group);
    bool setOption(SocketOption option, int value);
    bool startSsl(SslSide side, int timeoutMs);
    bool handshake(SslChannel& channel, int timeoutMs);

    IPVersion version_;
    const SocketType type_;
    std::mutex handleMutex_;  // between interrupt() and the end of a handle, whose number the system uses again
    int handle_ = -1;
    std::atomic<bool> interrupted_{false};
    bool nonBlocking_ = false;
    int errorLatch_ = 0;
    int connectTimeoutMs_ = 3000;
    Endpoint address_;
    std::unique_ptr<SslChannel> ssl_;
};

}  // namespace quenor
