#include "base/time/TimeValue.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace quenor {
namespace {

constexpr std::uint32_t From1900To1970 = 2'208'988'800;
constexpr double LongestTime = 1e12;  // some 30,000 years: a larger number would not fit

}  // namespace

TimeValue::TimeValue(std::int64_t seconds, std::int64_t microSeconds)
    : seconds_(std::max<std::int64_t>(seconds, 0)), microSeconds_(std::max<std::int64_t>(microSeconds, 0)) {}

TimeValue::TimeValue(double seconds) {
    if (!(seconds > 0)) return;
    seconds = std::min(seconds, LongestTime);
    seconds_ = static_cast<std::int64_t>(seconds);
    microSeconds_ = static_cast<std::int64_t>((seconds - seconds_) * Second);
}

TimeValue::TimeValue(NtpTime time) {
    // The count of seconds starts anew in 2036, so a small one is a time after that and not one before 1968.
    if (time.seconds >= 1u << 31 && time.seconds < From1900To1970) return;
    seconds_ = time.seconds - From1900To1970;
    microSeconds_ = time.fraction * Second >> 32;
}

bool TimeValue::setSeconds(std::int64_t value) {
    if (value < 0) return false;
    seconds_ = value;
    return true;
}

bool TimeValue::setMicroSeconds(std::int64_t value) {
    if (value < 0) return false;
    microSeconds_ = value;
    return true;
}

TimeValue& TimeValue::operator+=(const TimeValue& other) {
    seconds_ += other.seconds_;
    microSeconds_ += other.microSeconds_;
    if (microSeconds_ >= Second) {
        ++seconds_;
        microSeconds_ -= Second;
    }
    return *this;
}

TimeValue& TimeValue::operator-=(const TimeValue& other) {
    if (*this < other) return *this;
    seconds_ -= other.seconds_;
    microSeconds_ -= other.microSeconds_;
    if (microSeconds_ < 0) {
        --seconds_;
        microSeconds_ += Second;
    }
    return *this;
}

TimeValue TimeValue::now() {
    const std::int64_t time = Clock::steady();
    return {time / Second, time % Second};
}

void TimeValue::sleep(const TimeValue& duration) { Clock::sleep(duration.seconds_ * Second + duration.microSeconds_); }

}  // namespace quenor
