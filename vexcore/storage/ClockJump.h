#pragma once

#include <cstdint>
#include <string>

namespace vexcore {

class Disk;

/// Writes down in a folder what the clock says, and tells whether it is more than a day ahead of what was written last:
/// so a jump is noticed that happened while nothing ran. Somebody should have a day to set the clock right before
/// anything is deleted for its age.
bool hasClockJumped(Disk& disk, const std::string& folder);

/// Tells when to ask that: every minute, and at once when somebody has set the clock.
class ClockWatch {
public:
    bool isDue();

private:
    std::int64_t next_ = 0;
    std::int64_t ahead_ = 0;  // how far the wall's clock was ahead of the steady one
};

}  // namespace vexcore
