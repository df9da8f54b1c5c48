#pragma once

#include <cstdint>

#include "vexcore/TimeStruct.h"

namespace vexcore {

/// Records hold a time twice, in seconds and as a calendar time, and whoever fills them may set one alone. This gives
/// the other: seconds of 0 come from the calendar time, a calendar time without a date comes from the seconds.
void syncTimeWithTimeStruct(std::uint32_t& seconds, TimeStruct& time);

}  // namespace vexcore
