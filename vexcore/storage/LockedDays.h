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
    /// All of it has been read since then, and nothing may go.
    void setKept(const RecordDay& day);
    /// Takes such a day over from what was known before. False when its index has changed, and has to be read.
    bool addKept(Disk& disk, const RecordDay& day, const LockedDays& known);
    /// Those among the next few whose index has changed since it was read. A disk may hold thousands, and cameras wait
    /// for the answer: whoever asks again and again hears of all. More changes may follow soon, as when all cameras
    /// need room, so each day waits until they are over, but a minute at most.
    std::vector<RecordDay> takeChanged(Disk& disk);

private:
    struct Look {
        std::uint64_t state = 0;        // of the indexes, when they were read
        bool isKept = false;            // nothing may go
        std::int64_t changedSince = 0;  // on the steady clock; 0 when nothing has
    };
    std::map<RecordDay, Look> days_;
    RecordDay next_;  // to be looked at
};

}  // namespace vexcore
