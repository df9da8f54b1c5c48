#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

#include "platform/PollWaker.h"

namespace quenor {

struct PollItem;

/// Waits on up to 256 sockets at once. One thread waits and asks for the events; any thread may add and remove sockets
/// or end the wait. The selector never closes a socket: remove one before you close it.
///
/// A socket that speaks TLS may hold data which the selector doesn't see: read until nothing comes before you wait.
class SocketReadSelect {
public:
    enum class Event {
        none = 0,
        closed = 1,  ///< nothing is left to read, and the selector has dropped the socket
        ready = 2    ///< data, or a connection to accept
    };
    static constexpr int limit = 256;

    /// False when the selector is full. A socket that it holds already changes nothing.
    bool add(int socket);
    void remove(int socket);
    void removeAll();

    /// The number of sockets with something to tell, or -1 when there was none in time or wake() was called. It takes
    /// the whole time also without any socket.
    int wait(int timeoutMs);
    /// The socket at a place below the last wait's result. Its event is none when it has been removed since.
    int getEvent(int index, Event& event);

    /// Ends the present wait, or the next one, at once.
    void wake();

private:
    /// The system gives a closed socket's number to the next one, which must not be taken for the old one: the serial
    /// number tells them apart.
    struct Member {
        int socket;
        std::uint64_t serial;
        friend bool operator==(const Member&, const Member&) = default;
    };
    struct Found {
        Member member;
        bool ended;
    };

    std::vector<Member> getMembers();
    int keepFound(const std::vector<Member>& members, const std::vector<PollItem>& items);

    std::mutex mutex_;
    std::vector<Member> members_;
    std::uint64_t nextSerial_ = 0;
    std::vector<Found> found_;
    bool woken_ = false;
    PollWaker waker_;
};

}  // namespace quenor
