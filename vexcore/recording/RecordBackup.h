#pragma once

#include <functional>
#include <map>
#include <string>

#include "vexcore/playback/RecordTimeline.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// Copies what a camera recorded onto the backup disks of its group to the other disks there. A file that has arrived
/// as a whole leaves the backup disk. One thread uses it at a time.
class RecordBackup {
public:
    RecordBackup(RecordDirectories& directories, RecordSource source)
        : directories_(directories), source_(std::move(source)) {}

    /// Copies the earliest file, going on where an attempt was cut short. It asks `goesOn` after each second or so of
    /// the recording. 0 when the file has arrived, -728 when there is none, -9 when somebody still records into the
    /// last one, or another record code. A file that can't be read holds up the others for a few attempts only.
    int copyNext(const std::function<bool()>& goesOn);

private:
    int copy(const TimelineFile& file, const std::function<bool()>& goesOn);
    Disks disks(bool forBackups) const;
    std::size_t countArrived(const TimelineFile& file) const;
    bool lockArrived(const TimelineFile& file, std::int64_t until) const;
    int startFile(const TimelineFile& file, const IndexItem& item, std::unique_ptr<RecordWriter>& writer) const;

    RecordDirectories& directories_;
    const RecordSource source_;
    std::map<std::string, int> failures_;  // to read a file or lock its copies, by its path
};

}  // namespace vexcore
