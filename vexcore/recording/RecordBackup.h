#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "vexcore/playback/RecordTimeline.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// Copies what a camera recorded onto the backup disks of its group to the other disks there. A file that has arrived
/// as a whole leaves the backup disk. One with something locked stays where only servers would take it, as nothing can
/// be locked there. One thread uses it at a time.
class RecordBackup {
public:
    /// So many bytes are copied at once, or one second of the recording if that has more; 0: a usual piece of its file.
    RecordBackup(RecordDirectories& directories, RecordSource source, std::int64_t piece = 0)
        : directories_(directories), source_(std::move(source)), piece_(piece) {}

    /// Copies the earliest file, going on where an attempt was cut short. It asks `goesOn` after each piece, when that
    /// is safe on its new disk. 0 when the file has arrived, Result::RecordNoData when there is none, Result::NotReady
    /// while somebody records or plays it, or another record code. A file that can't be read holds up the others for a
    /// few attempts only.
    int copyNext(const std::function<bool()>& goesOn);

private:
    int copy(TimelineFile file, const std::function<bool()>& goesOn);
    int copyFrom(std::size_t first, const TimelineFile& file, DiskFile& source, const std::function<bool()>& goesOn);
    Disks disks(bool forBackups) const;
    std::optional<std::size_t> countArrived(const TimelineFile& file, DiskFile& source,
                                            const std::function<bool()>& goesOn) const;
    bool lock(const TimelineFile& file, const IndexEntry& entry, std::size_t first, std::size_t end) const;
    bool lockArrived(const TimelineFile& file, std::size_t arrived) const;
    bool lockKeyBefore(const TimelineFile& file, const IndexEntry& entry, std::size_t next) const;
    int startFile(const TimelineFile& file, const IndexEntry& entry, std::size_t next,
                  std::unique_ptr<RecordWriter>& writer) const;

    RecordDirectories& directories_;
    const RecordSource source_;
    const std::int64_t piece_;
    std::map<std::string, int> failures_;  // to read a file or lock its copies, by its path
};

}  // namespace vexcore
