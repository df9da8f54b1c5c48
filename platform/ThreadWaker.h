#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace quenor {

/// Lets a thread sleep until another one wakes it.
class ThreadWaker {
public:
    /// Sleeps for that many microseconds at most. True when it was woken, also by a call that came before the sleep;
    /// one call wakes one sleep.
    bool sleep(std::int64_t duration);

    void wake();

    /// Forgets a call that nobody has slept for yet.
    void reset();

private:
    std::mutex mutex_;
    std::condition_variable woken_;
    bool called_ = false;
};

}  // namespace quenor
