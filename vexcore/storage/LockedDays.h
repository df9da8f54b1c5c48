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
    std::int64_t count() const { return static_cast<std::int64_t>(days_.size()); }
    /// Those whose index has changed since it was read.
    std::vector<RecordDay> takeChanged(Disk& disk);

private:
    struct Change {
        std::int64_t time = 0;  // of the files, in nanoseconds
        bool isOver = false;    // before, another change may leave the same time
        bool operator==(const Change&) const = default;
    };
    static Change lastChange(Disk& disk, const RecordDay& day);
    std::map<RecordDay, Change> days_;
};

}  // namespace vexcore
