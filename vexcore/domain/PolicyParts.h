#pragma once

#include <algorithm>
#include <vector>

#include "vexcore/AlarmEvent.h"
#include "vexcore/ScheduleTimeParam.h"

namespace vexcore {

// What the policies for recordings and for snapshots have in common.

inline bool haveSameDays(const ScheduleTimeParam& one, const ScheduleTimeParam& other) {
    return std::ranges::is_permutation(*one.getScheduleWeekList(), *other.getScheduleWeekList());
}

inline void addOnce(std::vector<AlarmEvent>& events, const AlarmEvent& event) {
    if (std::ranges::count(events, event) == 0) events.push_back(event);
}

}  // namespace vexcore
