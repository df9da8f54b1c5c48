#pragma once

#include <vector>

#include "vexcore/playback/RecordTimeline.h"

namespace vexcore {

/// Shortens files by what another one begins with: a disk that hung until its camera was recorded elsewhere may still
/// have taken the pictures that were on their way. For whoever plays them; both files hold them.
void leaveOutRepeatedEnds(std::vector<TimelineFile>& files);

}  // namespace vexcore
