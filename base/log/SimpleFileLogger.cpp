#include "base/log/SimpleFileLogger.h"

#include <cstdio>

#include "base/time/DateTexts.h"

namespace quenor {
namespace {

/// As in "Wed May  1 12:00:00 2024".
std::string timeInWords() {
    const DateTime now = getLocalDateTime();
    char text[64];
    std::snprintf(text, sizeof text, "%.3s %s %2d %02d:%02d:%02d %d", getWeekDayName(now.dayOfWeek).c_str(),
                  getMonthAbbreviation(now.month).c_str(), now.day, now.hour, now.minute, now.second, now.year);
    return text;
}

const char* levelName(int level) {
    switch (level) {
        case 2:
            return "INFO";
        case 3:
            return "WARN";
        case 4:
            return "ERROR";
        default:
            return "DEBUG";
    }
}

}  // namespace

void SimpleFileLogger::log(const std::string& message, int level) {
    if (level >= getLevel()) file_.append(timeInWords() + ",[" + levelName(level) + "] " + message + "\n");
}

}  // namespace quenor
