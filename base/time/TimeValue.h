#pragma once

#include <compare>
#include <cstdint>

#include "platform/TimeUnits.h"

namespace quenor {

/// A time as NTP tells it: seconds since 1900, and a fraction in units of 2^-32 seconds.
struct NtpTime {
    std::uint32_t seconds = 0;
    std::uint32_t fraction = 0;

    std::uint32_t getSeconds() const { return seconds; }
    std::uint32_t getFraction() const { return fraction; }
};

/// Seconds and microseconds, for time-outs, sleeps and intervals. It is never negative. For peers' times in these
/// units; inside the kit, times are microseconds as platform/Clock.h gives them.
class TimeValue {
public:
    TimeValue() = default;
    /// A negative part counts as 0.
    TimeValue(std::int64_t seconds, std::int64_t microSeconds);
    explicit TimeValue(double seconds);
    /// Seconds since 1970; an earlier time is 0.
    explicit TimeValue(NtpTime time);

    std::int64_t getSeconds() const { return seconds_; }
    std::int64_t getMicroSeconds() const { return microSeconds_; }
    /// False, without change, for a negative value.
    bool setSeconds(std::int64_t value);
    bool setMicroSeconds(std::int64_t value);
    double toSeconds() const { return seconds_ + static_cast<double>(microSeconds_) / Second; }

    TimeValue& operator+=(const TimeValue& other);
    /// Taking away a longer time changes nothing.
    TimeValue& operator-=(const TimeValue& other);
    auto operator<=>(const TimeValue& other) const = default;  // NOLINT(modernize-use-nullptr): a false alarm

    /// Time since the system started, for intervals.
    static TimeValue now();
    static void sleep(const TimeValue& duration);

private:
    std::int64_t seconds_ = 0;
    std::int64_t microSeconds_ = 0;
};

}  // namespace quenor
