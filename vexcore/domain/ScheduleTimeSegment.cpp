#include "vexcore/ScheduleTimeSegment.h"

namespace vexcore {

ScheduleTimeSegment::ScheduleTimeSegment(std::uint32_t begin, std::uint32_t end) : BeginTime_(begin), EndTime_(end) {}

}  // namespace vexcore
