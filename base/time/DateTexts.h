#pragma once

#include <string>

#include "base/time/DateTime.h"

namespace quenor {

// Times for people to read. The kit's logs take the first form only, the rest is for a program that shows times.

/// In one of these forms: "YYYY-MM-DD hh:mm:ss", "hh:mm:ss YYYY-MM-DD", "MM/DD/YYYY hh:mm:ss", "hh:mm:ss MM/DD/YYYY"
/// and "weekday MM/DD/YYYY hh:mm:ss". "ErrorFormat" for any other.
std::string formatSystemTime(const DateTime& time, const std::string& form);

/// What the user's clock shows, as in "07 Mar 2009 08:05:09".
std::string getCurrentTimeText();

// Names, empty for a number that has none.
std::string getWeekDayName(int day);         // 0 is Sunday
std::string getChineseWeekDayName(int day);  // in code page 936
std::string getMonthAbbreviation(int month);

}  // namespace quenor
