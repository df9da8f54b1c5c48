#include "vexcore/playback/RecordTimeline.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <map>

#include "platform/TimeUnits.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/PlainRecords.h"
#include "vexcore/playback/RecordCopies.h"

namespace vexcore {
namespace {

using quenor::SecondsPerHour;

constexpr int MostLooks = 3;  // at a day again, as two programs may record the camera all the time

using Row = std::deque<TimelineFile>;

/// A file that begins without a key picture may lack the mark of summer time. It has that of its neighbour, unless the
/// clock has gone back in between.
void setOrder(Row& row) {
    const auto isMarked = [](const TimelineFile& file) {
        return file.entry->head.daylightSaving != 0 || file.entry->items.front().isKey;
    };
    const auto first = std::find_if(row.begin(), row.end(), isMarked);
    bool isSummer = first != row.end() && first->entry->head.daylightSaving != 0;
    std::int64_t last = 0;
    for (TimelineFile& file : row) {
        const IndexHead& head = file.entry->head;
        if (isMarked(file) || head.beginTime < last) isSummer = head.daylightSaving != 0;
        last = head.beginTime;
        file.order = head.beginTime - (isSummer ? SecondsPerHour : 0);
    }
}

/// What one index holds, in its order. Where some of it is there and can't be read now, `isWhole` becomes false.
Row readRow(const std::shared_ptr<Disk>& disk, const RecordDay& day, IndexKind kind, bool& isWhole) {
    Row row;
    const auto index = DayIndex::of(disk, day, kind);
    if (!disk->hasIndexes() && kind != IndexKind::Main) return row;
    const auto entries = disk->hasIndexes() ? index->read() : readPlainDay(*disk, day);
    if (entries == nullptr) {
        const std::string place = disk->hasIndexes() ? index->path() : day.folder();
        isWhole = isWhole && disk->presenceOf(place) == Disk::Presence::No;
        return row;
    }
    for (const IndexEntry& entry : *entries) {
        isWhole = isWhole && !entry.isBroken;
        if (entry.items.empty()) continue;
        row.push_back({disk, day, index, {entries, &entry}});
        row.back().isCopy = kind == IndexKind::Backup;
    }
    setOrder(row);
    return row;
}

/// The files themselves take the place of an index.
IndexState stateOfPlainDay(Disk& disk, const RecordDay& day) {
    std::vector<quenor::FolderEntry> files;
    disk.list(day.folder(), files);
    std::string all;  // by name, too: on a full disk one file comes for another that was as long
    for (const auto& file : files) all += file.name + ' ' + std::to_string(file.length) + '\n';
    return {day.folder(), static_cast<std::int64_t>(std::hash<std::string>{}(all))};
}

/// What was repaired counts in place of what the main index says.
void replace(Row& row, Row& repaired) {
    std::map<std::string, TimelineFile*> better;
    for (TimelineFile& file : repaired) better.emplace(file.entry->head.fileName, &file);
    for (TimelineFile& file : row) {
        const auto found = better.find(file.entry->head.fileName);
        if (found == better.end()) continue;
        file = std::move(*found->second);
        better.erase(found);
    }
    std::erase_if(repaired, [](const TimelineFile& file) { return file.entry == nullptr; });  // which has moved
}

/// Of two that began in the same second, the one that ended first was recorded first.
bool isEarlier(const TimelineFile& one, const TimelineFile& other) {
    return std::pair(one.order, one.endOrder()) < std::pair(other.order, other.endOrder());
}

/// What stands in one row keeps its order: it is the order of recording, whatever the clock said.
std::vector<TimelineFile> merge(std::vector<Row>& rows) {
    std::vector<TimelineFile> files;
    std::map<std::pair<std::string, std::int64_t>, std::size_t> known;
    while (true) {
        Row* first = nullptr;
        for (Row& row : rows) {
            if (!row.empty() && (first == nullptr || isEarlier(row.front(), first->front()))) first = &row;
        }
        if (first == nullptr) return files;
        TimelineFile next = std::move(first->front());
        first->pop_front();
        const IndexHead& head = next.entry->head;
        const auto [place, isNew] = known.try_emplace({head.fileName, head.beginTime}, files.size());
        if (isNew) {
            files.push_back(std::move(next));
        } else if (files[place->second].entry->dataSize() < next.entry->dataSize()) {
            files[place->second] = std::move(next);  // the other copy was made before the recording's end
        }
    }
}

/// Whether a file has become longer that another one follows. One disk is read after the other, and meanwhile a
/// recording may have gone from one to the next: then the end is missing of what it had left.
bool isAnyEndMissing(const std::vector<TimelineFile>& files) {
    std::set<std::shared_ptr<DayIndex>> asked;  // about the last file that each of them tells of
    return std::any_of(files.rbegin(), files.rend(), [&](const TimelineFile& file) {
        const bool isAsked = !asked.insert(file.index).second || &file == &files.back() || !file.disk->hasIndexes();
        const auto entries = isAsked ? nullptr : file.index->read();
        return entries != nullptr && std::any_of(entries->rbegin(), entries->rend(), [&](const IndexEntry& entry) {
                   return entry.head.fileName == file.entry->head.fileName && entry.dataSize() > file.entry->dataSize();
               });
    });
}

SourceFolders findFolders(const Disks& disks, const CameraChoice& cameras) {
    SourceFolders found;
    for (const auto& disk : disks) {
        std::vector<std::string> names;
        if (!disk->isReadable() || !listSources(*disk, cameras, names)) continue;
        for (std::string& name : names) found.emplace_back(disk, std::move(name));
    }
    return found;
}

using Files = std::vector<TimelineFile>;

/// The file without which nothing of `file` can be decoded at that time, or that one itself. A slow disk may hold the
/// begin of the file before once more, and this copy stands in between.
Files::iterator findNeeded(Files& files, const Files::iterator file, std::int64_t time) {
    if (file->canBeginAt(time)) return file;
    for (auto before = file; before != files.begin();) {
        const auto next = before--;
        const bool isInside = next->order >= before->order && next->endOrder() <= before->endOrder();
        if (next != file && !isInside) return file;
        if (file->follows(*before)) return before;
    }
    return file;
}

}  // namespace

bool TimelineFile::hasGapAt(std::int64_t time) const {
    std::int64_t end = entry->head.beginTime;
    for (const IndexItem& item : entry->items) {
        const std::int64_t begin = entry->head.beginTime + item.time;
        if (begin > time) return begin > end + SmallestGap && time >= end;
        end = std::max(end, begin + item.duration);
    }
    return false;
}

bool TimelineFile::canBeginAt(std::int64_t time) const {
    const std::int64_t begin = entry->head.beginTime;
    const bool hasKey = std::any_of(entry->items.begin(), entry->items.end(), [&](const IndexItem& item) {
        return item.isKey && (item.time == 0 || begin + item.time <= time);
    });
    return hasKey || hasGapAt(time);
}

bool TimelineFile::follows(const TimelineFile& previous) const { return order <= previous.endOrder() + SmallestGap; }

std::vector<FoundSource> findSources(const Disks& disks, const CameraChoice& cameras) {
    std::map<std::string, SourceFolders> folders;
    for (auto& folder : findFolders(disks, cameras)) folders[folder.second].push_back(std::move(folder));
    std::vector<FoundSource> found;
    for (auto& [name, places] : folders) found.push_back({*parseSourceFolder(name), std::move(places)});
    return found;
}

bool RecordTimeline::load() {
    folders_ = findFolders(disks_, cameras_);
    findDays();
    return !folders_.empty();
}

void RecordTimeline::findDays() {
    days_.clear();
    for (const auto& [disk, folder] : folders_) {
        std::vector<std::string> days;
        listDays(*disk, folder, time_.firstDay(), time_.lastDay(), days);
        days_.insert(days.begin(), days.end());
    }
}

bool RecordTimeline::isGrowingSince(const std::string& first) const {
    for (auto day = days_.lower_bound(first); day != days_.end(); ++day) {
        for (const auto& [disk, folder] : folders_) {
            if (!disk->hasIndexes()) continue;
            const auto index = DayIndex::of(disk, {disk->root(), folder, *day});
            const auto entries = index->read();
            const bool isEmpty = entries == nullptr || entries->empty();
            const bool grows = index->isGrowing() || (!isEmpty && index->isGrowingElsewhere(entries->back()));
            if (grows && (isEmpty || !time_.isCutAt(entries->back().endTime()))) return true;
        }
    }
    return false;
}

std::vector<IndexState> RecordTimeline::indexesOf(const std::string& day) const {
    std::vector<IndexState> indexes;
    for (const auto& [disk, folder] : folders_) {
        if (!disk->isReadable()) continue;
        const RecordDay place{disk->root(), folder, day};
        if (!disk->hasIndexes()) {
            indexes.push_back(stateOfPlainDay(*disk, place));
            continue;
        }
        for (const IndexKind kind : AllIndexes) {
            quenor::FileState state;
            if (disk->presenceOf(place.index(kind), state) != Disk::Presence::Yes) continue;
            indexes.push_back({place.index(kind), state.length, state.modified});
        }
    }
    return indexes;
}

bool RecordTimeline::readAllFiles(const std::string& day, std::vector<TimelineFile>& files) const {
    std::vector<Row> rows;
    bool isWhole = true;
    for (const auto& [disk, folder] : folders_) {
        isWhole = isWhole && disk->isReadable();
        if (!disk->isReadable()) continue;
        const RecordDay place{disk->root(), folder, day};
        Row main = readRow(disk, place, IndexKind::Main, isWhole);
        Row repaired = readRow(disk, place, IndexKind::Repaired, isWhole);
        replace(main, repaired);
        rows.push_back(std::move(main));
        rows.push_back(std::move(repaired));
        rows.push_back(readRow(disk, place, IndexKind::Backup, isWhole));
    }
    files = merge(rows);
    return isWhole;
}

bool RecordTimeline::readDay(const std::string& day, std::vector<TimelineFile>& files) const {
    bool isWhole = readAllFiles(day, files);
    for (int i = 0; i < MostLooks && isAnyEndMissing(files); ++i) isWhole = readAllFiles(day, files);
    // Two copies may look alike where the clock went back: only who reads them can tell.
    leaveOutCopies(files, [](const TimelineFile& file, const TimelineFile&) { return !file.isCopy; });
    return isWhole;
}

/// Where the clock went back, what was recorded next belongs to the time whatever the clock said then, until the end.
std::vector<TimelineFile> RecordTimeline::filesOf(const std::string& day, const CopyJudge& isRepeated) const {
    std::vector<TimelineFile> all, files, previous;
    bool goesOn = *parseDayName(day) > time_.begin;
    readDay(day, all);
    // What came home from a backup disk once more would look as if the clock had gone back.
    if (isRepeated) leaveOutCopies(all, isRepeated);
    for (TimelineFile& file : all) {
        const std::int64_t begin = file.entry->head.beginTime, end = file.entry->endTime();
        const bool isWanted = time_.touches(begin, goesOn ? INT64_MAX : end);
        file.goesOn = goesOn;
        goesOn = isWanted && !time_.isCutAt(end);
        previous.push_back(std::move(file));
        if (!isWanted) continue;
        auto first = std::prev(previous.end());
        for (auto needed = first; files.empty(); first = needed) {
            needed = findNeeded(previous, first, time_.begin);
            if (needed == first) break;
            std::for_each(needed + 1, first + 1, [](TimelineFile& each) { each.goesOn = true; });
        }
        files.insert(files.end(), first, previous.end());
        previous.clear();
    }
    return files;
}

}  // namespace vexcore
