#include "platform/Clock.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <mutex>

#include "platform/TimeUnits.h"

namespace quenor {
namespace {

// What tests have added to the clocks. The steady one keeps it after the test, as it never goes back.
std::atomic<std::int64_t> steadyShift{0};
std::atomic<std::int64_t> wallShift{0};
std::atomic<int> shifts{0};

std::int64_t read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec * Second + time.tv_nsec / 1000;
}

/// What the user's zone adds to UTC at that time, in seconds.
std::int64_t zoneOffset(std::time_t seconds) {
    static std::mutex mutex;  // the C library has one too, but the thread sanitizer doesn't see it
    const std::lock_guard guard(mutex);
    tzset();  // localtime_r alone may miss that the user has chosen another zone
    std::tm fields;
    localtime_r(&seconds, &fields);
    return fields.tm_gmtoff;
}

/// The zone's offset, asked anew once a second: the system takes 4 us and a lock to tell it.
std::int64_t knownZoneOffset(std::int64_t seconds) {
    constexpr int bits = 20;  // for an offset, which is less than a week; the rest is the second that it was asked for
    constexpr std::int64_t middle = 1 << (bits - 1);
    static std::atomic<std::int64_t> known{-1};
    std::int64_t entry = known.load(std::memory_order_relaxed);
    if (entry >> bits != seconds) {
        entry = (seconds << bits) + zoneOffset(seconds) + middle;
        known.store(entry, std::memory_order_relaxed);
    }
    return (entry & ((1 << bits) - 1)) - middle;
}

}  // namespace

std::int64_t Clock::steady() { return read(CLOCK_MONOTONIC) + steadyShift; }

std::int64_t Clock::steadyWithSleep() { return read(CLOCK_BOOTTIME) + steadyShift; }

std::int64_t Clock::wall() { return read(CLOCK_REALTIME) + wallShift; }

std::int64_t Clock::localWall() {
    const std::int64_t now = wall();
    return now + knownZoneOffset(now / Second) * Second;
}

bool Clock::isSummerTime(std::int64_t later) {
    constexpr std::int64_t quarter = 91 * SecondsPerDay;
    const std::int64_t then = (wall() + later) / Second;
    const std::int64_t others =
        std::min({zoneOffset(then - quarter), zoneOffset(then - 2 * quarter), zoneOffset(then - 3 * quarter)});
    return zoneOffset(then) > others;
}

void Clock::sleep(std::int64_t duration) {
    const std::int64_t end = steady() + duration;
    for (std::int64_t left = duration; left > 0; left = end - steady()) {
        const std::int64_t part = ClockShift::longestSleep(left);
        const timespec time{part / Second, part % Second * 1000};
        clock_nanosleep(CLOCK_MONOTONIC, 0, &time, nullptr);
    }
}

ClockShift::ClockShift() { ++shifts; }

ClockShift::~ClockShift() {
    if (--shifts == 0) wallShift = 0;
}

void ClockShift::advance(std::int64_t microseconds) {
    steadyShift += microseconds;
    wallShift += microseconds;
}

void ClockShift::setWall(std::int64_t microseconds) { wallShift += microseconds - Clock::wall(); }

std::int64_t ClockShift::longestSleep(std::int64_t remaining) {
    return shifts == 0 ? remaining : std::min<std::int64_t>(remaining, 1000);
}

}  // namespace quenor
