#pragma once

#include <cstdint>

namespace quenor {

/// The clocks of the system, in microseconds.
class Clock {
public:
    /// Time since the system started. It never goes back, so intervals are measured with it.
    static std::int64_t steady();
    /// The same with the time that the computer slept.
    static std::int64_t steadyWithSleep();

    /// Time since 1970, UTC. The user may set it.
    static std::int64_t wall();

    /// The time that the user's clock on the wall shows: with time zone and daylight saving. Another zone that the
    /// user chooses holds from the next second on. It costs little more than wall().
    static std::int64_t localWall();
    /// Whether that clock is ahead now, or in so many microseconds, as in summer. It will show some time twice when it
    /// goes back.
    static bool isSummerTime(std::int64_t later = 0);

    /// Suspends the calling thread. ThreadWaker has a sleep that another thread can end.
    static void sleep(std::int64_t duration);
};

/// Lets a test move the clocks. Threads that went to sleep while it lives notice the change.
class ClockShift {
public:
    ClockShift();
    ~ClockShift();
    ClockShift(const ClockShift&) = delete;
    ClockShift& operator=(const ClockShift&) = delete;

    /// Moves both clocks on.
    void advance(std::int64_t microseconds);
    void setWall(std::int64_t microseconds);

    /// How long a thread may sleep before it looks at the clock again: the whole time, without a shift.
    static std::int64_t longestSleep(std::int64_t remaining);
};

}  // namespace quenor
