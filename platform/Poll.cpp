#include "platform/Poll.h"

#include <poll.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <vector>

namespace quenor {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

bool hasBytes(int handle) {
    int count = 0;
    return ioctl(handle, FIONREAD, &count) == 0 && count > 0;
}

void judge(PollItem& item, short events) {
    const bool hungUp = events & (POLLHUP | POLLRDHUP | POLLNVAL);
    item.ended = hungUp && !item.toWrite && !hasBytes(item.handle);
    item.ready = events != 0 && !item.ended;
}

int pollUntil(std::vector<pollfd>& handles, const PollDeadline& deadline) {
    for (;;) {
        const int count = ::poll(handles.data(), handles.size(), deadline.left());
        if (count >= 0) return count;
        if (errno != EINTR) return -errno;
    }
}

}  // namespace

PollDeadline::PollDeadline(int timeoutMs)
    : limited_(timeoutMs >= 0), end_(steady_clock::now() + milliseconds(std::max(timeoutMs, 0))) {}

int PollDeadline::left() const {
    if (!limited_) return -1;
    const auto left = std::chrono::ceil<milliseconds>(end_ - steady_clock::now()).count();
    return int(std::clamp<long long>(left, 0, INT_MAX));
}

int pollItems(std::span<PollItem> items, int timeoutMs) {
    std::vector<pollfd> handles;
    handles.reserve(items.size());
    for (const PollItem& item : items) {
        handles.push_back({item.handle, short(item.toWrite ? POLLOUT : POLLIN | POLLRDHUP), 0});
    }
    const int count = pollUntil(handles, PollDeadline(timeoutMs));
    for (std::size_t i = 0; i < items.size(); ++i) judge(items[i], count > 0 ? handles[i].revents : short(0));
    return count;
}

}  // namespace quenor
