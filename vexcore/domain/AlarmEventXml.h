#pragma once

#include <string>
#include <vector>

#include "vexcore/MotionDetectionEventV2.h"
#include "vexcore/PIRAlarmEvent.h"

namespace vexcore {

// These events stand side by side in their text, without an element around them, and each tells how many there are.
// Some devices put them into one element all the same: both are read.

std::string alarmEventsToXml(const std::vector<MotionDetectionEventV2>& events);
std::string alarmEventsToXml(const std::vector<PIRAlarmEvent>& events);

/// What can't be read leaves the events as they were.
bool alarmEventsFromXml(const std::string& text, std::vector<MotionDetectionEventV2>& events);
bool alarmEventsFromXml(const std::string& text, std::vector<PIRAlarmEvent>& events);

}  // namespace vexcore
