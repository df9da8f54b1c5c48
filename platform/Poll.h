#pragma once

#include <chrono>
#include <span>

namespace quenor {

/// A time-out that several waits share. Milliseconds; negative is no limit.
class PollDeadline {
public:
    explicit PollDeadline(int timeoutMs);
    /// What is left, rounded up; 0 when the time is over and -1 without a limit.
    int left() const;
    /// For a loop that passes over what a peer sends, asked each time. That may come faster than it is read, so the
    /// loop ends when the time is over and so many more have come.
    bool allowsAnother(int most = 100) { return left() != 0 || ++late_ < most; }

private:
    const bool limited_;
    const std::chrono::steady_clock::time_point end_;
    int late_ = 0;
};

struct PollItem {
    int handle = -1;
    bool toWrite = false;  ///< wait for room to write, not for something to read

    bool ready = false;  ///< the next read or write will not wait; it may report an error
    bool ended = false;  ///< the other side has closed and nothing is left to read
};

/// Waits until a handle is ready or ended. The number of those, 0 when time ran out, or a negative error number.
int pollItems(std::span<PollItem> items, int timeoutMs);

}  // namespace quenor
