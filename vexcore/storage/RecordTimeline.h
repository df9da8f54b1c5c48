#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "vexcore/storage/DayIndex.h"

namespace vexcore {

using Disks = std::vector<std::shared_ptr<Disk>>;

/// A recorded file as it is played.
struct TimelineFile {
    std::shared_ptr<Disk> disk;
    RecordDay day;
    std::shared_ptr<DayIndex> index;
    std::shared_ptr<const IndexEntry> entry;  // a part of what the index holds

    std::string path() const { return day.file(entry->head.fileName); }
};

/// The files of one camera in the order in which they were recorded, from all disks: they take turns on these, and the
/// camera may have had several addresses.
class RecordTimeline {
public:
    RecordTimeline(Disks disks, RecordSource source) : disks_(std::move(disks)), source_(std::move(source)) {}

    /// Looks for the camera's days. False when no disk knows the camera.
    bool load();
    const std::set<std::string>& days() const { return days_; }

    /// The files that begin on a day.
    std::vector<TimelineFile> filesOf(const std::string& day) const;
    /// Whether this process records the camera now, on that day or a later one.
    bool isGrowingSince(const std::string& day) const;

private:
    const Disks disks_;
    const RecordSource source_;
    std::set<std::string> days_;
    std::vector<std::pair<std::shared_ptr<Disk>, std::string>> folders_;  // that hold something of the camera
};

}  // namespace vexcore
