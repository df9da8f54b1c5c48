#pragma once

#include <atomic>
#include <functional>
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
///
/// Once connected, one thread may send while another receives. close() and interrupt() are for any thread at any time,
/// and end whatever the others wait for. Everything else is for a thread that has the socket to itself.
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

    /// For those who wait on the socket themselves: TLS may hold bytes that have left it already, and they never make
    /// it readable. Read until a read gives less than it was asked for; nothing is held then.
    int getHandle() const;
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
    /// whoever sends messages must then send the rest before any other, or give the connection up.
    int send(const void* data, int length, int timeoutMs);
    /// Sends what fits without waiting. Over TLS, bytes that found no room must be sent again before any others.
    int sendNonBlocking(const void* data, int length);
    /// What has arrived, as soon as there is anything.
    int recv(void* data, int size, int timeoutMs);
    /// Receives without a time-out: waits, or answers wouldBlock after setNonBlocking(true).
    int recv(void* data, int size);

    /// One datagram. A NetAddress is quicker than an Endpoint, whose text has to be read or written each time.
    int sendTo(const void* data, int length, const NetAddress& to);
    int sendTo(const void* data, int length, const Endpoint& to);
    /// One datagram; one that is larger than size is dropped and counts as failed.
    int recvFrom(void* data, int size, NetAddress& from, int timeoutMs);
    int recvFrom(void* data, int size, Endpoint* from, int timeoutMs);

    /// 0, failed or timedOut.
    int waitReadable(int timeoutMs);
    int waitWritable(int timeoutMs);

    /// Joins a group on the adapter that has the local address interfaceAddress, and sends to groups leave by it too.
    /// An IPv6 socket then hears the group on the other adapters as well where other sockets have joined it.
    bool joinMulticastGroup(const Endpoint& group, const std::string& interfaceAddress);
    /// Joins on the adapter whose address the socket is bound to, otherwise on the one that the system chooses.
    bool joinMulticastGroup(const Endpoint& group);
    /// Binds the group's port and joins. A socket hears groups only when it is bound to every address, as it is here.
    bool bindMulticast(const Endpoint& group, const std::string& interfaceAddress);
    bool bindMulticast(const Endpoint& group);

    bool setReuseAddress(bool on);
    bool setBroadcast(bool on);
    bool setNonBlocking(bool on);
    bool setNoDelay();
    bool setKeepAlive(int idleSeconds, int intervalSeconds);
    /// A connection whose other side acknowledges nothing for so long is lost. Keep-alives alone don't notice that
    /// while something that was sent is on its way.
    bool setLossTimeout(int milliseconds);
    bool setRecvBufferSize(int bytes);
    bool setSendBufferSize(int bytes);
    int getRecvBufferSize();
    int getSendBufferSize();
    bool hasNoPendingError();

    /// Client's side of TLS; a silent peer ends it with the time-out of connect(). The peer's certificate is checked as
    /// the settings say.
    bool sslConnect();
    bool sslAccept(int timeoutMs);
    /// Tells the peer, and goes on in the clear. The peer's own last words in TLS are passed over.
    void closeSsl();
    bool isSecured() const;

private:
    struct Connection;

    std::shared_ptr<Connection> current() const;
    std::shared_ptr<Connection> replace(std::shared_ptr<Connection> next);
    static std::shared_ptr<Connection> own(int handle);
    bool isEnded(const Connection& connection) const;
    int usableHandle(const Connection& connection) const;
    int checked(Connection& connection, const char* call, int result);
    int attempt(const char* name, const std::function<int(int handle)>& call);
    bool reportSocketError(const char* call, int error);
    int waitFor(const Connection& connection, bool toWrite, int timeoutMs);
    int finishConnect(const Connection& connection, int timeoutMs);
    void takeOver(int handle, const Endpoint& peer);
    int sendNow(Connection& connection, const void* data, int length, bool& waitsToWrite);
    int recvNow(Connection& connection, void* data, int size, bool& waitsToWrite);
    bool joinBy(unsigned adapter, const Endpoint& group);
    bool setOption(SocketOption option, int value);
    bool startSsl(SslSide side, int timeoutMs);
    bool handshake(const Connection& connection, SslChannel& channel, int timeoutMs);

    IPVersion version_;
    const SocketType type_;
    std::atomic<bool> interrupted_{false};
    std::atomic<bool> nonBlocking_{false};
    int connectTimeoutMs_ = 3000;
    Endpoint address_;
    mutable std::mutex mutex_;                // guards which connection is the present one
    const std::shared_ptr<Connection> none_;  // as closing, also in destructors, needs no memory
    std::shared_ptr<Connection> connection_;
};

}  // namespace quenor
