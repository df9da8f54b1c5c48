#include "base/net/SocketReadSelect.h"

#include <algorithm>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "platform/Poll.h"

namespace quenor {

bool SocketReadSelect::add(int socket) {
    const std::lock_guard guard(mutex_);
    if (std::ranges::find(members_, socket, &Member::socket) != members_.end()) return true;
    if (socket < 0 || members_.size() >= limit) return false;
    members_.push_back({socket, nextSerial_++});
    waker_.wake();  // a wait that is on looks at the new list
    return true;
}

void SocketReadSelect::remove(int socket) {
    const std::lock_guard guard(mutex_);
    if (std::erase_if(members_, [=](const Member& member) { return member.socket == socket; }) > 0) waker_.wake();
}

void SocketReadSelect::removeAll() {
    const std::lock_guard guard(mutex_);
    members_.clear();
    waker_.wake();
}

void SocketReadSelect::wake() {
    const std::lock_guard guard(mutex_);
    woken_ = true;
    waker_.wake();
}

int SocketReadSelect::wait(int timeoutMs) {
    const PollDeadline deadline(timeoutMs);
    for (;;) {
        const std::vector<Member> members = getMembers();
        std::vector<PollItem> items{{waker_.handle()}};
        for (const Member& member : members) items.push_back({member.socket});
        const int count = pollItems(items, deadline.left());  // without the lock, so that others can change the list
        if (count < 0) DebugPrinter::print(1, "error = %d\n", -count);
        const int found = keepFound(members, items);
        if (found > 0) return found;
        if (found < 0 || count <= 0) return -1;
        // Only the list of sockets has changed.
    }
}

std::vector<SocketReadSelect::Member> SocketReadSelect::getMembers() {
    const std::lock_guard guard(mutex_);
    return members_;
}

// The number of sockets with an event, or -1 after wake(). The first item is the waker's.
int SocketReadSelect::keepFound(const std::vector<Member>& members, const std::vector<PollItem>& items) {
    const std::lock_guard guard(mutex_);
    found_.clear();
    waker_.reset();
    if (std::exchange(woken_, false)) return -1;
    for (std::size_t i = 0; i < members.size(); ++i) {
        const PollItem& item = items[i + 1];
        if (!item.ready && !item.ended) continue;
        if (std::ranges::find(members_, members[i]) != members_.end()) found_.push_back({members[i], item.ended});
    }
    return int(found_.size());
}

int SocketReadSelect::getEvent(int index, Event& event) {
    const std::lock_guard guard(mutex_);
    event = Event::none;
    if (index < 0 || std::size_t(index) >= found_.size()) return -1;
    const auto [member, ended] = found_[std::size_t(index)];
    const auto known = std::ranges::find(members_, member);
    if (known == members_.end()) return member.socket;
    event = ended ? Event::closed : Event::ready;
    if (ended) members_.erase(known);
    return member.socket;
}

}  // namespace quenor
