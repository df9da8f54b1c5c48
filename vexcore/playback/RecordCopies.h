#pragma once

#include <vector>

#include "vexcore/playback/RecordTimeline.h"

namespace vexcore {

/// Leaves out each recording that has come home from a backup disk and says nothing new: while one comes home, both are
/// there, and a slow disk may get some of it twice. A copy that says more than others takes the place of the first of
/// them.
void leaveOutCopies(std::vector<TimelineFile>& files, const CopyJudge& isRepeated);

}  // namespace vexcore
