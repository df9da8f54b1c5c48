/*
 * Checks the conversions between seconds since 1970, date fields and texts, with expected values
 * worked out beforehand. The clock is set to chosen moments and the zone is set through TZ, so
 * local times come out the same on each machine. Reading and writing of the compact digit form are
 * checked against each other, including what happens to the output variable when a text is
 * refused.
 */
#include "base/time/DateTime.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "base/time/DateTexts.h"
#include "base/time/TimeStringConverter.h"
#include "platform/Clock.h"

namespace quenor {
namespace {

TEST(DateTime, SecondsAndFieldsAgreeOverLeapYearsAndCenturies) {
    EXPECT_EQ(makeTime(1970, 1, 1, 0, 0, 0), 0u);
    EXPECT_EQ(makeTime(2000, 2, 29, 23, 59, 59), 951'868'799u);
    // A day past the end of the month runs over into the next one: 30 February is taken for 1
    // March, one second after the line above.
    EXPECT_EQ(makeTime(2000, 2, 30, 0, 0, 0), 951'868'800u);
    // The third field is the weekday, counted from Sunday as 0, and the day of the month follows
    // it. Here 3 is Wednesday and 1 the day.
    EXPECT_EQ(secondsToDateTime(951'868'800), (DateTime{2000, 3, 3, 1, 0, 0, 0, 0}));
    EXPECT_EQ(secondsToDateTime(UINT32_MAX), (DateTime{2106, 2, 0, 7, 6, 28, 15, 0}));
    // The counter has 64 bits because one of 32 could never exceed UINT32_MAX and the loop would
    // not end. The step is 11:06:49 hours, so the time of day shifts from one round to the next.
    for (std::uint64_t time = 0; time <= UINT32_MAX; time += 40'009) {
        ASSERT_EQ(dateTimeToSeconds(secondsToDateTime(time)), time);
    }
}

TEST(DateTime, LocalTimeFollowsZoneAndDaylightSaving) {
    ClockShift clock;
    // In this notation the sign is reversed: -1 means one hour ahead of UTC. Summer time lasts
    // from the last Sunday in March to the last Sunday in October, 03:00.
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    clock.setWall(1'720'000'000ll * 1'000'000);  // 3 July 2024, 09:46:40 UTC
    EXPECT_EQ(getLocalDateTime(), (DateTime{2024, 7, 3, 3, 11, 46, 40, 0}));
    EXPECT_EQ(currentTimeText(), "2024-07-03 11:46:40");
    EXPECT_EQ(currentTimeText(1), "07/03/2024 11:46:40");
    EXPECT_EQ(getCurrentTimeText(), "03 Jul 2024 11:46:40");
    clock.setWall(1'729'990'799ll * 1'000'000);  // the last second of that summer
    EXPECT_EQ(currentTimeText(), "2024-10-27 02:59:59");
    // One second later the clock goes from 02:59:59 back to 02:00:00, so the same local hour
    // occurs twice.
    clock.setWall(1'729'990'800ll * 1'000'000);
    EXPECT_EQ(currentTimeText(), "2024-10-27 02:00:00");
    setenv("TZ", "IST-5:30", 1);
    // 01:00:01 UTC plus 5:30 hours gives 06:30:01. An offset kept from the call before would give
    // a wrong text here.
    clock.setWall(1'729'990'801ll * 1'000'000);  // another zone holds from the next second on
    EXPECT_EQ(currentTimeText(), "2024-10-27 06:30:01");
    unsetenv("TZ");
}

TEST(DateTexts, HaveTheFormThatIsAskedFor) {
    const DateTime time{2009, 3, 6, 7, 8, 5, 9, 500};
    for (const auto& [form, text] : {std::pair{"YYYY-MM-DD hh:mm:ss", "2009-03-07 08:05:09"},
                                     {"hh:mm:ss YYYY-MM-DD", "08:05:09 2009-03-07"},
                                     {"MM/DD/YYYY hh:mm:ss", "03/07/2009 08:05:09"},
                                     {"hh:mm:ss MM/DD/YYYY", "08:05:09 03/07/2009"},
                                     {"weekday MM/DD/YYYY hh:mm:ss", "Saturday 03/07/2009 08:05:09"},
                                     {"yyyy-mm-dd hh:mm:ss", "ErrorFormat"}}) {
        EXPECT_EQ(formatSystemTime(time, form), text);
    }
    EXPECT_EQ(getChineseWeekDayName(6), "\xD0\xC7\xC6\xDA\xC1\xF9");
    // Numbers just outside the range give empty texts; joining them checks four cases at once.
    EXPECT_EQ(getWeekDayName(7) + getWeekDayName(-1) + getMonthAbbreviation(0) + getMonthAbbreviation(13), "");
}

TEST(TimeStringConverter, ReadsWhatItWrites) {
    std::string text;
    TimeStringConverter::toString(0, text);
    EXPECT_EQ(text, "19700101000000");
    std::uint32_t seconds = 1;
    EXPECT_TRUE(TimeStringConverter::toTime("20120229235959", seconds));
    // 2012 is a leap year, so the second after 29 February 23:59:59 begins 1 March.
    EXPECT_EQ(secondsToString(seconds + 1), "20120301000000");
    std::uint64_t milliseconds = 0;
    EXPECT_TRUE(TimeStringConverter::toTimeMs("20120229235959042", milliseconds));
    EXPECT_EQ(milliseconds, seconds * 1000ull + 42);
    EXPECT_TRUE(TimeStringConverter::toTime("00000000000000", seconds));
    EXPECT_EQ(seconds, 0u);
}

TEST(TimeStringConverter, RefusesOtherTexts) {
    for (const char* text : {"", "2012022923595", "2012-2-29 23:59", "2012022923595x"}) {
        // The 7 shows that a refused text leaves the variable untouched.
        std::uint32_t seconds = 7;
        EXPECT_FALSE(TimeStringConverter::toTime(text, seconds)) << text;
        EXPECT_EQ(seconds, 7u) << text;
    }
    std::uint64_t milliseconds = 0;
    EXPECT_FALSE(TimeStringConverter::toTimeMs("20120229235959", milliseconds));
}

}  // namespace
}  // namespace quenor
