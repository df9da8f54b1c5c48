#pragma once

#include <cstdint>
#include <string>

namespace quenor {

/// A calendar time. Conversions to and from seconds since 1970 know no time zone: a local time gives local seconds, and
/// those give the same local time again.
struct DateTime {
    std::uint16_t year = 0;
    std::uint16_t month = 0;      // 1-12
    std::uint16_t dayOfWeek = 0;  // 0 is Sunday
    std::uint16_t day = 0;        // 1-31
    std::uint16_t hour = 0;
    std::uint16_t minute = 0;
    std::uint16_t second = 0;
    std::uint16_t milliseconds = 0;

    bool operator==(const DateTime&) const = default;
};

/// Fields out of range count on: the 32nd of a month is the first of the next.
std::uint32_t makeTime(std::uint32_t year, int month, std::uint32_t day, std::uint32_t hour, std::uint32_t minute,
                       std::uint32_t second);
std::uint32_t dateTimeToSeconds(const DateTime& time);
DateTime secondsToDateTime(std::uint32_t seconds);

/// The time as year, month, day, hour, minute and second in fourteen digits.
std::string secondsToString(std::uint32_t seconds);

/// What the user's clock shows, in whole seconds.
DateTime getLocalDateTime();

/// The present time as text: "month/day/year hours:minutes:seconds" for format 1, else "year-month-day
/// hours:minutes:seconds".
std::string currentTimeText(int format = 2);

}  // namespace quenor
