#pragma once

#include <string>

namespace vexcore {

class Disk;

/// Writes down in a folder what the clock says, and tells whether it is more than a day ahead of what was written last:
/// so a jump is noticed that happened while nothing ran. Somebody should have a day to set the clock right before
/// anything is deleted for its age.
bool hasClockJumped(Disk& disk, const std::string& folder);

}  // namespace vexcore
