#include "platform/ThreadWaker.h"

#include <chrono>
#include <utility>

#include "platform/Clock.h"

namespace quenor {

bool ThreadWaker::sleep(std::int64_t duration) {
    const std::int64_t end = Clock::steady() + duration;
    std::unique_lock lock(mutex_);
    for (std::int64_t left = duration; !called_ && left > 0; left = end - Clock::steady()) {
        woken_.wait_for(lock, std::chrono::microseconds(ClockShift::longestSleep(left)));
    }
    return std::exchange(called_, false);
}

void ThreadWaker::wake() {
    const std::lock_guard lock(mutex_);
    called_ = true;
    woken_.notify_all();
}

void ThreadWaker::reset() {
    const std::lock_guard lock(mutex_);
    called_ = false;
}

}  // namespace quenor
