#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "vexcore/playback/RecordTimeline.h"

namespace vexcore {

/// Pictures that two files hold: a disk that hung or failed until its camera was recorded elsewhere may still have
/// taken what was on its way.
struct FileOverlap {
    std::int64_t begin = 0;  // in the earlier file, which ends with them, or goes on behind all of the later one
    std::int64_t end = 0;    // in the later file, which begins with them
};

/// Compares recorded files of a day, for whoever plays them. It reads each two of them once, as a day that grows is
/// looked at again and again, and of all together no more than can be read in moments: the rest seem to differ.
class FileComparison {
public:
    /// Nothing for most files: they needn't be read, as the earlier one was full.
    std::optional<FileOverlap> findOverlap(const TimelineFile& earlier, const TimelineFile& later);
    /// Whether the later file says nothing new.
    bool isRepeated(const TimelineFile& earlier, const TimelineFile& later);

private:
    using Range = std::pair<std::int64_t, std::int64_t>;
    std::optional<FileOverlap> compare(DiskFile& file, std::int64_t size, const Range& place, DiskFile& next,
                                       std::int64_t nextSize);
    bool endsAlike(DiskFile& file, std::int64_t end, DiskFile& next, std::int64_t nextEnd);
    std::vector<std::size_t> readPackets(DiskFile& file, std::int64_t begin, std::int64_t end);

    struct Known {
        std::int64_t size = 0;  // of the earlier file, which may have grown since
        std::optional<FileOverlap> overlap;
    };
    static constexpr std::int64_t MostRead = std::int64_t{2} << 30;
    std::int64_t left_ = MostRead;
    std::map<std::string, Known> known_;  // by both files and the size of the later one
};

}  // namespace vexcore
