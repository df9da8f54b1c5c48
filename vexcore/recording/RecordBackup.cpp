#include "vexcore/recording/RecordBackup.h"

#include <algorithm>
#include <map>

#include "vexcore/Results.h"
#include "vexcore/playback/RecordKeeping.h"

namespace vexcore {
namespace {

constexpr int MostAttempts = 3;  // as the whole disk may fail for a moment

/// Whether somebody still records into it.
bool isGrowing(const TimelineFile& file) {
    if (!file.index->isGrowing()) return false;
    const auto entries = file.index->read();
    return entries == nullptr || entries->empty() || entries->back().head.fileName == file.entry->head.fileName;
}

}  // namespace

int RecordBackup::copyNext(const std::function<bool()>& goesOn) {
    const Disks backups = disks(true);
    if (backups.empty()) return Result::RecordNoRoot;
    RecordTimeline timeline(backups, CameraChoice::wherever(source_));
    if (!timeline.load()) return Result::RecordNoData;
    bool isAnyGrowing = false;
    for (const std::string& day : timeline.days()) {
        std::vector<TimelineFile> files;
        timeline.readAllFiles(day, files);
        for (const TimelineFile& file : files) {
            const bool grows = isGrowing(file);
            isAnyGrowing |= grows;
            // One that has vanished or is damaged doesn't hold up the others.
            const auto failures = failures_.find(file.path());
            if (failures != failures_.end() && failures->second >= MostAttempts) continue;
            if (grows || file.disk->presenceOf(file.path()) == Disk::Presence::No) continue;
            const int result = copy(file, goesOn);
            if (result != 0) return result;
            return deleteRecordFile(file) ? 0 : Result::RecordIoError;
        }
    }
    return isAnyGrowing ? Result::NotReady : Result::RecordNoData;
}

/// The usable disks of the camera's group.
Disks RecordBackup::disks(bool forBackups) const {
    const auto group = directories_.groupOf(source_);
    Disks found;
    for (const auto& directory : directories_.directories()) {
        const DirectorySettings settings = directory->settings();
        const bool isWanted = settings.group == group && settings.isForBackups() == forBackups;
        if (isWanted && directory->isUsable()) found.emplace_back(directory, &directory->disk());
    }
    return found;
}

/// How many parts of the file earlier attempts have copied. Each copy begins where the one before it ended. Two parts
/// may begin in the same second: their sizes tell them apart. What no checksum closes may have been lost since.
std::size_t RecordBackup::countArrived(const TimelineFile& file) const {
    const IndexHead& head = file.entry->head;
    std::multimap<std::int64_t, std::vector<std::int64_t>> copies;  // the sizes of their parts, by their begin
    for (const auto& disk : disks(false)) {
        const RecordDay day{disk->root(), file.day.source, file.day.day};
        const auto entries = DayIndex::of(disk, day, IndexKind::Backup)->read();
        if (entries == nullptr) continue;
        for (const IndexEntry& copy : *entries) {
            if (copy.head.daylightSaving != head.daylightSaving || copy.endTime() > file.entry->endTime()) continue;
            std::vector<std::int64_t> sizes;
            for (const IndexItem& item : copy.items)
                if (item.place < copy.openBlock) sizes.push_back(item.size);
            copies.emplace(copy.head.beginTime, sizes);
        }
    }
    const auto& items = file.entry->items;
    std::size_t arrived = 0;
    while (arrived < items.size()) {
        std::size_t most = 0;
        const auto [first, last] = copies.equal_range(head.beginTime + items[arrived].time);
        for (auto copy = first; copy != last; ++copy) {
            std::size_t same = 0;
            while (same < copy->second.size() && arrived + same < items.size() &&
                   copy->second[same] == items[arrived + same].size)
                ++same;
            most = std::max(most, same);
        }
        if (most == 0) break;
        arrived += most;
    }
    return arrived;
}

/// Somebody may have locked it while it was copied.
bool RecordBackup::lockArrived(const TimelineFile& file, std::int64_t until) const {
    const std::int64_t begin = file.entry->head.beginTime;
    const auto& items = file.entry->items;
    const auto isLocked = [&](const IndexItem& item) { return item.isLocked && begin + item.time < until; };
    for (auto next = items.begin();;) {
        const auto first = std::find_if(next, items.end(), isLocked);
        next = std::find_if_not(first, items.end(), isLocked);
        if (first == next) return true;
        const IndexItem& last = *std::prev(next);
        const TimeSpan time{begin + first->time, begin + last.time + std::max(last.duration - 1, 0)};
        if (setRecordsLocked(disks(false), *parseSourceFolder(file.day.source), time, true) != 0) return false;
    }
}

int RecordBackup::startFile(const TimelineFile& file, const IndexItem& item,
                            std::unique_ptr<RecordWriter>& writer) const {
    writer = nullptr;
    const IndexHead& head = file.entry->head;
    RecordRequest request{parseSourceFolder(file.day.source).value_or(source_), head.beginTime + item.time,
                          head.timeZone, head.daylightSaving, head.stream};
    request.isCopy = true;
    RecordPlace place;
    std::shared_ptr<RecordDirectory> directory;
    int result = directories_.createFile(request, false, place, directory);
    if (result != 0) return result;
    writer = std::make_unique<RecordWriter>(std::move(place));
    result = writer->open();
    if (result != 0) directory->takeBack(writer->place());
    return result;
}

int RecordBackup::copy(const TimelineFile& file, const std::function<bool()>& goesOn) {
    const auto source = file.disk->open(file.path(), FileUse::Play);
    if (source == nullptr) {
        ++failures_[file.path()];
        return Result::RecordOpenFailed;
    }
    const std::int64_t begin = file.entry->head.beginTime;
    const std::size_t arrived = countArrived(file);
    const std::int64_t until = arrived == 0 ? 0 : begin + file.entry->items[arrived - 1].time + 1;
    if (!lockArrived(file, until)) {
        ++failures_[file.path()];
        return Result::RecordLockFailed;
    }
    std::unique_ptr<RecordWriter> writer;
    std::vector<std::uint8_t> packets;
    for (const IndexItem& item : file.entry->items) {
        if (static_cast<std::size_t>(&item - file.entry->items.data()) < arrived) continue;
        packets.resize(item.size);
        if (source->read(packets.data(), packets.size(), item.offset) != item.size) {
            ++failures_[file.path()];
            return Result::RecordIoError;
        }
        const RecordStretch stretch{begin + item.time, item.duration, item.size,  true,
                                    item.isKey,        item.isLocked, item.alarms};
        int result = writer == nullptr ? Result::RecordFileFull : writer->write(packets, stretch);
        if (result == Result::RecordFileFull) {
            result = startFile(file, item, writer);
            if (result == 0) result = writer->write(packets, stretch);
        }
        if (result != 0) return result;
        if (!goesOn()) return Result::RecordNotReady;
    }
    if (writer != nullptr && !writer->close()) return Result::RecordWriteFailed;
    return 0;
}

}  // namespace vexcore
