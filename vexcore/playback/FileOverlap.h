#pragma once

#include <optional>

#include "vexcore/playback/RecordTimeline.h"

namespace vexcore {

/// Pictures that two files hold: a disk that hung or failed until its camera was recorded elsewhere may still have
/// taken what was on its way.
struct FileOverlap {
    std::int64_t begin = 0;  // in the earlier file, which ends with them
    std::int64_t end = 0;    // in the later file, which begins with them
};

/// Nothing for most files: they needn't be read, as the earlier one was full.
std::optional<FileOverlap> findOverlap(const TimelineFile& earlier, const TimelineFile& later);

/// Whether the later file says nothing new.
bool isRepeated(const TimelineFile& earlier, const TimelineFile& later);

}  // namespace vexcore
