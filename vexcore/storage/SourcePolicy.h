#pragma once

#include "vexcore/archive/RecordNames.h"

namespace vexcore {

/// Where a camera is recorded, and what happens to its old recordings.
struct SourcePolicy {
    RecordSource source;
    int group = 0;
    bool isCycle = true;  // the earliest make room for new ones
    int keepDays = 0;     // otherwise they are deleted after so many days; 0 keeps them
    bool isOpen = true;   // otherwise nobody records it any more, and each disk knows how long it keeps what it has

    bool keepsLike(const SourcePolicy& other) const {
        return group == other.group && isCycle == other.isCycle && keepDays == other.keepDays;
    }
};

}  // namespace vexcore
