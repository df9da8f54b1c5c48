#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace vexcore {

class Disk;

/// Notices a clock that is more than a day ahead of the time that a disk remembers, or weeks after a start, as the
/// computer may have been off. The disk keeps the old time until a recorder has run for a day, counted over restarts,
/// or the clock is right again: somebody should have that day before anything is deleted for its age.
class ClockWatch {
public:
    /// May take long; looks every minute, and at once when somebody has set the clock. The disk holds recordings up to
    /// that time, in seconds. True when the clock has jumped ahead.
    bool look(Disk& disk, const std::string& folder, std::int64_t newest = 0);
    /// Not before the first look, nor when somebody has set the clock since the last one.
    bool isTrusted() const { return isTrusted_ && !isSet(); }

private:
    bool isDue();
    bool isSet() const;

    std::atomic<bool> isTrusted_{false};
    int sureLooks_ = -1;  // since the start, when the clock was right; none before the disk has told its time
    bool wasAhead_ = false;
    std::int64_t last_ = 0;               // on the steady clock, when it looked
    std::atomic<std::int64_t> ahead_{0};  // how far the wall's clock was ahead of the steady one with sleep
};

}  // namespace vexcore
