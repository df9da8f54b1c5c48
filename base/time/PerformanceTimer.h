#pragma once

#include <cinttypes>
#include <cstdint>
#include <cstdio>

#include "platform/Clock.h"

namespace quenor {

/// A stopwatch in microseconds, for whoever measures a piece of code by hand.
class PerformanceTimer {
public:
    std::int64_t start() { return start_ = Clock::steady(); }
    std::int64_t stop() { return stop_ = Clock::steady(); }
    std::int64_t getElapsed() const { return stop_ - start_; }
    /// On standard output.
    void printElapsed() const { std::printf("waste time is %" PRId64 " us\n", getElapsed()); }

private:
    std::int64_t start_ = 0;
    std::int64_t stop_ = 0;
};

}  // namespace quenor
