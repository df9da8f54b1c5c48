#include "base/net/SocketReadSelect.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "platform/Poll.h"

namespace quenor {

bool SocketReadSelect::add(int socket) {
    const std::lock_guard guard(mutex_);
    if (holds(socket)) return true;
    if (socket < 0 || sockets_.size() >= limit) return false;
    sockets_.push_back(socket);
    waker_.wake();  // a wait that is on looks at the new list
    return true;
}

void SocketReadSelect::remove(int socket) {
    const std::lock_guard guard(mutex_);
    if (std::erase(sockets_, socket) > 0) waker_.wake();
}

void SocketReadSelect::removeAll() {
    const std::lock_guard guard(mutex_);
    sockets_.clear();
    waker_.wake();
}

void SocketReadSelect::wake() {
    const std::lock_guard guard(mutex_);
    woken_ = true;
    waker_.wake();
}

bool SocketReadSelect::holds(int socket) const { return std::ranges::find(sockets_, socket) != sockets_.end(); }

int SocketReadSelect::wait(int timeoutMs) {
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        std::vector<PollItem> items = itemsToPoll();
        const int count = pollItems(items, deadline.left());
        if (count < 0) DebugPrinter::print(1, "error = %d\n", -count);
        const int found = keepFound(items);
        if (found > 0) return found;
        if (found < 0 || count <= 0) return -1;
        // Only the list of sockets has changed.
    }
}

// The waker comes first, then the sockets. They are polled without the lock, so that others can change the list.
std::vector<PollItem> SocketReadSelect::itemsToPoll() {
    const std::lock_guard guard(mutex_);
    std::vector<PollItem> items{{waker_.handle()}};
    for (const int socket : sockets_) items.push_back({socket});
    return items;
}

// The number of sockets with an event, or -1 after wake().
int SocketReadSelect::keepFound(const std::vector<PollItem>& items) {
    const std::lock_guard guard(mutex_);
    found_.clear();
    waker_.reset();
    if (std::exchange(woken_, false)) return -1;
    for (const PollItem& item : std::span(items).subspan(1)) {
        if ((item.ready || item.ended) && holds(item.handle)) found_.push_back({item.handle, item.ended});
    }
    return int(found_.size());
}

int SocketReadSelect::getEvent(int index, Event& event) {
    const std::lock_guard guard(mutex_);
    event = Event::none;
    if (index < 0 || std::size_t(index) >= found_.size()) return -1;
    const auto [socket, ended] = found_[std::size_t(index)];
    if (!holds(socket)) return socket;
    event = ended ? Event::closed : Event::ready;
    if (ended) std::erase(sockets_, socket);
    return socket;
}

}  // namespace quenor
