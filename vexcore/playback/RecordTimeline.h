#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "vexcore/archive/DayIndex.h"
#include "vexcore/archive/RecordChoice.h"

namespace vexcore {

/// So many seconds without a recording are none that anybody sees. More are a gap.
constexpr std::int64_t SmallestGap = 4;

/// Folders that hold what was recorded of some cameras, each with its disk.
using SourceFolders = std::vector<std::pair<std::shared_ptr<Disk>, std::string>>;

/// The cameras that were recorded, each at every address that it had, and where that lies. Each disk is listed once,
/// however many cameras it knows.
struct FoundSource {
    RecordSource source;
    SourceFolders folders;
};
std::vector<FoundSource> findSources(const Disks& disks, const CameraChoice& cameras);

/// A recorded file as it is played.
struct TimelineFile {
    std::shared_ptr<Disk> disk;
    RecordDay day;
    std::shared_ptr<DayIndex> index;
    std::shared_ptr<const IndexEntry> entry;  // a part of what the index holds
    bool goesOn = false;                      // what was recorded just before it belongs to the time, too
    bool isCopy = false;                      // it has come home from a backup disk
    std::int64_t order = 0;  // when it began, without the jumps that a clock makes in spring and autumn

    std::string path() const { return day.file(entry->head.fileName); }
    /// When it ended, without such jumps.
    std::int64_t endOrder() const { return order + entry->endTime() - entry->head.beginTime; }
    /// Whether it is the same recording, maybe as another disk holds it.
    bool isSameAs(const TimelineFile& other) const {
        return entry->head.fileName == other.entry->head.fileName &&
               entry->head.beginTime == other.entry->head.beginTime;
    }
    /// Whether nothing was recorded at that time, between two stretches of it.
    bool hasGapAt(std::int64_t time) const;
    /// Whether it holds the last key picture until that time, or nothing that needs one.
    bool canBeginAt(std::int64_t time) const;
    /// Whether the file before this one goes on here.
    bool follows(const TimelineFile& previous) const;
    /// Whether the last key picture until that time lies in the file before this one, which goes on here.
    bool needs(const TimelineFile& previous, std::int64_t time) const { return follows(previous) && !canBeginAt(time); }
};

/// Whether a file, whose parts in the index begin and end as those of a copy do, really holds what the copy does.
using CopyJudge = std::function<bool(const TimelineFile& file, const TimelineFile& copy)>;

/// How an index looks from outside. It changes with each change of what it holds.
struct IndexState {
    std::string path;
    std::int64_t length = 0;
    std::int64_t modified = 0;
    bool operator==(const IndexState&) const = default;
};

/// What was recorded of cameras in some time: the files in the order in which they were recorded, each once. Disks take
/// turns, one may be a copy of another, and a camera may have had several addresses.
class RecordTimeline {
public:
    RecordTimeline(Disks disks, CameraChoice cameras, TimeSpan time = {})
        : disks_(std::move(disks)), cameras_(std::move(cameras)), time_(time) {}
    /// Of folders that were just found. The days are known then.
    RecordTimeline(SourceFolders folders, TimeSpan time) : time_(time), folders_(std::move(folders)) { findDays(); }

    /// Looks for the days. False when no disk knows the cameras.
    bool load();
    const std::set<std::string>& days() const { return days_; }

    /// The files that begin on a day, from the one on that holds the last key picture before the time.
    /// Who reads recordings can tell which copies say nothing new.
    std::vector<TimelineFile> filesOf(const std::string& day, const CopyJudge& isRepeated = {}) const;
    /// The day's files with those beside the time. False when some couldn't be read now; the others are there
    /// nevertheless.
    bool readAllFiles(const std::string& day, std::vector<TimelineFile>& files) const;
    /// The same as it was at one moment, and once what has come home from backup disks. It is all that indexes tell:
    /// searches read no recording.
    bool readDay(const std::string& day, std::vector<TimelineFile>& files) const;
    /// The indexes that tell of them.
    std::vector<IndexState> indexesOf(const std::string& day) const;
    /// Whether somebody records the cameras now, on that day or a later one, and the time isn't over.
    bool isGrowingSince(const std::string& day) const;

private:
    void findDays();

    const Disks disks_;
    const CameraChoice cameras_;
    const TimeSpan time_;
    std::set<std::string> days_;
    SourceFolders folders_;
};

}  // namespace vexcore
