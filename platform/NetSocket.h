#pragma once

#include <optional>

#include "platform/NetAddress.h"

namespace quenor {

/// The system's sockets, as thin as can be. A socket is its handle. Results are 0 or a count, or a negative error
/// number. No call ever waits (waiting is platform/Poll.h's), and none raises a signal when the peer is gone.

int openSocket(IPVersion version, bool stream);
/// Makes a socket that came from elsewhere behave like those of openSocket().
int adoptSocket(int handle);
void closeSocket(int handle);
/// Ends every wait on the socket, whatever its kind and state, for good.
void shutdownSocket(int handle);

int bindSocket(int handle, const NetAddress& local);
/// -EINPROGRESS: the socket becomes writable when the attempt is over, and pendingSocketError() tells how it ended.
int connectSocket(int handle, const NetAddress& peer);
int pendingSocketError(int handle);
int listenSocket(int handle, int backlog);
/// A handle, or -EAGAIN when nobody has called.
int acceptSocket(int handle, NetAddress& peer);
std::optional<NetAddress> localSocketAddress(int handle);

int sendBytes(int handle, const void* data, std::size_t length);
int receiveBytes(int handle, void* data, std::size_t size);
int sendDatagram(int handle, const void* data, std::size_t length, const NetAddress& to);
/// -EMSGSIZE: the datagram was larger than size and is gone.
int receiveDatagram(int handle, void* data, std::size_t size, NetAddress& from);

enum class SocketOption {
    reuseAddress,
    broadcast,
    noDelay,
    keepAlive,
    keepAliveIdle,      ///< seconds
    keepAliveInterval,  ///< seconds
    lossTimeout,        ///< milliseconds without an acknowledgement after which a connection is lost
    receiveBuffer,      ///< bytes; the system doubles them
    sendBuffer
};
int setSocketOption(int handle, SocketOption option, int value);
int getSocketOption(int handle, SocketOption option);
/// How often in a row the peer of a connection at rest hasn't answered the system, which asks because of keepAlive.
int countUnansweredProbes(int handle);

/// Receives a group's datagrams that come in by an adapter, and sends to groups by it. 0 lets the system choose one.
int joinGroup(int handle, const NetAddress& group, unsigned adapterIndex);
/// An adapter that has gone keeps its place among the few that a socket may join on, until it is left.
int leaveGroup(int handle, const NetAddress& group, unsigned adapterIndex);

}  // namespace quenor
