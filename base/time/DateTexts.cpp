#include "base/time/DateTexts.h"

#include <cstdio>

#include "base/text/Encoding.h"

namespace quenor {
namespace {

template <std::size_t Count>
std::string nameOf(const char* const (&names)[Count], int number) {
    return number < 0 || number >= static_cast<int>(Count) ? "" : names[number];
}

std::string print(const char* pattern, int first, int second, int third) {
    char text[48];
    std::snprintf(text, sizeof text, pattern, first, second, third);
    return text;
}

std::string clockText(const DateTime& time) { return print("%02d:%02d:%02d", time.hour, time.minute, time.second); }

}  // namespace

std::string formatSystemTime(const DateTime& time, const std::string& form) {
    const std::string clock = clockText(time);
    const std::string date = print("%04d-%02d-%02d", time.year, time.month, time.day);
    const std::string american = print("%02d/%02d/%04d", time.month, time.day, time.year);
    if (form == "YYYY-MM-DD hh:mm:ss") return date + " " + clock;
    if (form == "hh:mm:ss YYYY-MM-DD") return clock + " " + date;
    if (form == "MM/DD/YYYY hh:mm:ss") return american + " " + clock;
    if (form == "hh:mm:ss MM/DD/YYYY") return clock + " " + american;
    if (form == "weekday MM/DD/YYYY hh:mm:ss") return getWeekDayName(time.dayOfWeek) + " " + american + " " + clock;
    return "ErrorFormat";
}

std::string getCurrentTimeText() {
    const DateTime now = getLocalDateTime();
    char date[32];
    std::snprintf(date, sizeof date, "%02d %s %04d ", now.day, getMonthAbbreviation(now.month).c_str(), now.year);
    return date + clockText(now);
}

std::string getWeekDayName(int day) {
    return nameOf({"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"}, day);
}

std::string getChineseWeekDayName(int day) {
    return utf8ToDbcs(nameOf({"星期日", "星期一", "星期二", "星期三", "星期四", "星期五", "星期六"}, day));
}

std::string getMonthAbbreviation(int month) {
    return nameOf({"", "Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"}, month);
}

}  // namespace quenor
