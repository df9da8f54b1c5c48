#pragma once

#include <cstdint>

#include "platform/Clock.h"

namespace quenor {

/// A stopwatch in microseconds.
class PerformanceTimer {
public:
    std::int64_t start() { return start_ = Clock::steady(); }
    std::int64_t stop() { return stop_ = Clock::steady(); }
    std::int64_t getElapsed() const { return stop_ - start_; }

private:
    std::int64_t start_ = 0;
    std::int64_t stop_ = 0;
};

}  // namespace quenor
