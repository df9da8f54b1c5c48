#include "vexcore/TimeStruct.h"

#include <tuple>

namespace vexcore {
namespace {

auto toTheSecond(const TimeStruct& time) {
    return std::tuple(time.getYear(), time.getMonth(), time.getDay(), time.getHour(), time.getMinute(),
                      time.getSecond());
}

}  // namespace

bool TimeStruct::operator==(const TimeStruct& other) const { return toTheSecond(*this) == toTheSecond(other); }
bool TimeStruct::operator<(const TimeStruct& other) const { return toTheSecond(*this) < toTheSecond(other); }

}  // namespace vexcore
