#include "vexcore/domain/TimeForms.h"

#include "base/time/DateTime.h"

namespace vexcore {

void syncTimeWithTimeStruct(std::uint32_t& seconds, TimeStruct& time) {
    if (seconds == 0 && time.getYear() >= 1970 && time.getMonth() >= 1 && time.getDay() >= 1) {
        seconds = quenor::makeTime(time.getYear(), time.getMonth(), time.getDay(), time.getHour(), time.getMinute(),
                                   time.getSecond());
    } else if (time.getYear() == 0 && time.getMonth() == 0 && time.getDay() == 0) {
        const quenor::DateTime date = quenor::secondsToDateTime(seconds);
        time.setYear(date.year);
        time.setMonth(date.month);
        time.setDay(date.day);
        time.setHour(date.hour);
        time.setMinute(date.minute);
        time.setSecond(date.second);
        time.setMilliseconds(0);
    }
}

}  // namespace vexcore
