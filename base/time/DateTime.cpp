#include "base/time/DateTime.h"

#include <chrono>
#include <cstdio>

#include "base/time/DateTexts.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace quenor {

std::uint32_t makeTime(std::uint32_t year, int month, std::uint32_t day, std::uint32_t hour, std::uint32_t minute,
                       std::uint32_t second) {
    month -= 2;  // a year that starts in March has its leap day at the end
    if (month <= 0) {
        month += 12;
        --year;
    }
    const std::uint32_t days = year / 4 - year / 100 + year / 400 + 367 * month / 12 + day + year * 365 - 719'499;
    return ((days * 24 + hour) * 60 + minute) * 60 + second;
}

std::uint32_t dateTimeToSeconds(const DateTime& time) {
    return makeTime(time.year, time.month, time.day, time.hour, time.minute, time.second);
}

DateTime secondsToDateTime(std::uint32_t seconds) {
    const std::chrono::sys_days days{std::chrono::days(seconds / SecondsPerDay)};
    const std::chrono::year_month_day date(days);
    DateTime time;
    time.year = static_cast<int>(date.year());
    time.month = static_cast<unsigned>(date.month());
    time.day = static_cast<unsigned>(date.day());
    time.dayOfWeek = std::chrono::weekday(days).c_encoding();
    time.hour = seconds / SecondsPerHour % 24;
    time.minute = seconds / 60 % 60;
    time.second = seconds % 60;
    return time;
}

std::string secondsToString(std::uint32_t seconds) {
    const DateTime time = secondsToDateTime(seconds);
    char text[32];
    std::snprintf(text, sizeof text, "%04d%02d%02d%02d%02d%02d", time.year, time.month, time.day, time.hour,
                  time.minute, time.second);
    return text;
}

DateTime getLocalDateTime() { return secondsToDateTime(Clock::localWall() / Second); }

std::string currentTimeText(int format) {
    return formatSystemTime(getLocalDateTime(), format == 1 ? "MM/DD/YYYY hh:mm:ss" : "YYYY-MM-DD hh:mm:ss");
}

}  // namespace quenor
