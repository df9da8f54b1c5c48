#pragma once

#include <cstdint>
#include <string>
#include <tuple>

#include "vexcore/archive/RecordNames.h"

namespace vexcore {

/// A recorded file that may have to go.
struct OldRecord {
    RecordDay day;
    IndexKind kind = IndexKind::Main;
    std::string name;
    std::int64_t beginTime = 0, endTime = 0;
    /// Of one that EarliestRecords tells, for who compares disks: a camera whose clock is hours ahead had recorded it
    /// when it was found, and what others have recorded since isn't older.
    std::int64_t latestBegin = 0;

    /// Whether it is the same file, which may have grown.
    bool operator==(const OldRecord& other) const { return key() == other.key(); }
    bool operator<(const OldRecord& other) const { return key() < other.key(); }

private:
    std::tuple<const RecordDay&, const IndexKind&, const std::string&> key() const { return {day, kind, name}; }
};

}  // namespace vexcore
