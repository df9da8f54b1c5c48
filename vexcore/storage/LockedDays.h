#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "vexcore/archive/RecordNames.h"

namespace vexcore {

class Disk;

/// Days that hold something locked. What somebody unlocks there, in whatever program, may go like the rest.
class LockedDays {
public:
    /// Before its index is read; only when something is locked.
    void add(Disk& disk, const RecordDay& day);
    /// Those among the next few whose index has changed since it was read. A disk may hold thousands, and cameras wait
    /// for the answer: whoever asks again and again hears of all.
    std::vector<RecordDay> takeChanged(Disk& disk);

private:
    struct Change {
        std::int64_t time = 0;  // of the files, in nanoseconds
        bool isOver = false;    // before, another change may leave the same time
        bool operator==(const Change&) const = default;
    };
    static Change lastChange(Disk& disk, const RecordDay& day);
    std::map<RecordDay, Change> days_;
    RecordDay next_;  // to be looked at
};

}  // namespace vexcore
