#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <mutex>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {

/// How fast a disk takes what is recorded, and whether it was too slow: how often writes took seconds, and how many in
/// all. All its cameras wait when it stops for a moment, so it may be slower the more there are.
class RecordDirWriteState {
public:
    /// What is allowed for so many cameras; for fewer than three the same as for three.
    void setLimit(int cameras) { limit_ = std::max(cameras, 3); }
    /// So much was written, in so many microseconds.
    void count(std::int64_t bytes, std::int64_t duration) {
        constexpr std::int64_t SlowWrite = 3 * quenor::Second;  // a write takes milliseconds
        followClock();
        const std::lock_guard guard(mutex_);
        written_ += bytes;
        if (duration <= SlowWrite) return;
        slowSeconds_ += duration / quenor::Second;
        ++slowWrites_;
    }
    /// Every ten minutes gives a new speed, says anew whether the disk is slow and begins another count. Also when
    /// nobody writes, as nobody may because it was slow.
    void followClock() {
        constexpr std::int64_t Window = 600 * quenor::Second;
        const std::lock_guard guard(mutex_);
        const std::int64_t now = quenor::Clock::steady();
        if (now - since_ <= Window) return;
        speed_ = written_ * quenor::Second / (now - since_);
        isSlow_ = slowSeconds_ >= limit_ / 3 * 20 || slowWrites_ >= limit_ / 3 * 5;
        since_ = now;
        written_ = slowSeconds_ = slowWrites_ = 0;
    }
    /// Forgets how slow the disk was.
    void reset() {
        const std::lock_guard guard(mutex_);
        slowSeconds_ = slowWrites_ = 0;
        isSlow_ = false;
    }
    /// Bytes a second in the last ten minutes or more.
    std::int64_t speed() const { return speed_; }
    bool isSlow() const { return isSlow_; }

private:
    std::atomic<int> limit_{16};
    std::atomic<std::int64_t> speed_{0};
    std::atomic<bool> isSlow_{false};

    std::mutex mutex_;  // for moments
    std::int64_t since_ = quenor::Clock::steady();
    std::int64_t written_ = 0, slowSeconds_ = 0, slowWrites_ = 0;
};

}  // namespace vexcore
