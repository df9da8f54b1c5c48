#include "vexcore/recording/RecordBackup.h"

#include <algorithm>
#include <set>
#include <utility>

#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/PlainRecords.h"
#include "vexcore/playback/RecordKeeping.h"

namespace vexcore {
namespace {

constexpr int MostAttempts = 3;  // as the whole disk may fail for a moment
constexpr std::size_t ReadAtOnce = 4 << 20;

/// What may be a copy of another recording or of a part of it.
struct Copy {
    std::string path;
    std::int64_t beginTime = 0;
    std::int64_t size = INT64_MAX;  // at most
};

/// Adds those of a camera's day on one disk.
void findCopies(const std::shared_ptr<Disk>& disk, const RecordDay& day, std::vector<Copy>& copies) {
    if (disk->hasIndexes()) {
        const auto entries = DayIndex::of(disk, day, IndexKind::Backup)->read();
        if (entries == nullptr) return;
        for (const IndexEntry& entry : *entries)
            copies.push_back({day.file(entry.head.fileName), entry.head.beginTime, entry.dataSize()});
        return;
    }
    std::vector<quenor::FolderEntry> files;
    disk->list(day.folder(), files);
    for (const auto& file : files) {
        if (const auto name = parseRecordFileName(file.name, day.source))
            copies.push_back({day.file(file.name), name->beginTime});
    }
}

/// Those of a file, which may end after midnight: each lies in the day in which it begins.
std::vector<Copy> findCopies(const std::shared_ptr<Disk>& disk, const TimelineFile& file) {
    std::set<std::string> days;
    for (const IndexItem& item : file.entry->items) days.insert(dayName(file.entry->head.beginTime + item.time));
    std::vector<Copy> copies;
    for (const std::string& day : days) findCopies(disk, {disk->root(), file.day.source, day}, copies);
    return copies;
}

/// With how many bytes of the original, from an offset on, the copy begins. -1 when it may not go on.
std::int64_t countSame(DiskFile& copy, std::int64_t size, DiskFile& original, std::int64_t offset,
                       const std::function<bool()>& goesOn) {
    std::vector<std::uint8_t> bytes(ReadAtOnce), others(bytes.size());
    std::int64_t same = 0;
    while (same < size) {
        if (same > 0 && !goesOn()) return -1;
        const std::int64_t wanted = std::min<std::int64_t>(bytes.size(), size - same);
        const std::int64_t count =
            std::min(copy.read(bytes.data(), wanted, same), original.read(others.data(), wanted, offset + same));
        if (count <= 0) break;
        const auto end = std::mismatch(bytes.begin(), bytes.begin() + count, others.begin()).first - bytes.begin();
        same += end;
        if (end < wanted) break;
    }
    return same;
}

/// Whether somebody records or plays it. One that can't be read is of no use to anybody.
bool isInUse(const TimelineFile& file) {
    return file.disk->open(file.path(), FileUse::Alone) == nullptr &&
           file.disk->open(file.path(), FileUse::Read) != nullptr;
}

/// Whether all of a copy is there. Some servers say so though their disk had no room for its end.
bool end(RecordWriter& copy) {
    const RecordPlace& place = copy.place();
    quenor::FileState file;
    return copy.close() && (place.hasIndex || (place.disk->presenceOf(place.path(), file) == Disk::Presence::Yes &&
                                               file.length >= copy.length()));
}

/// To copy a file takes minutes, and meanwhile somebody may lock or unlock what it holds.
std::shared_ptr<const IndexEntry> asItIsNow(const TimelineFile& file) {
    const auto entries = file.disk->hasIndexes() ? file.index->read() : nullptr;
    if (entries == nullptr) return file.entry;
    const auto& known = file.entry->items;
    const auto isPart = [](const IndexItem& item, const IndexItem& other) {
        return item.time == other.time && item.offset == other.offset && item.size == other.size;
    };
    const auto present = std::find_if(entries->begin(), entries->end(), [&](const IndexEntry& entry) {
        return entry.head == file.entry->head && entry.items.size() >= known.size() &&
               std::equal(known.begin(), known.end(), entry.items.begin(), isPart);
    });
    return present == entries->end() ? file.entry : std::shared_ptr<const IndexEntry>(entries, &*present);
}

}  // namespace

int RecordBackup::copyNext(const std::function<bool()>& goesOn) {
    const Disks backups = disks(true);
    if (backups.empty()) {
        failures_.clear();  // which were those of the disk
        return Result::RecordNoRoot;
    }
    const Disks home = disks(false);
    const auto isServer = [](const auto& disk) { return !disk->hasIndexes(); };
    const bool canBeLocked = home.empty() || !std::all_of(home.begin(), home.end(), isServer);
    RecordTimeline timeline(backups, CameraChoice::wherever(source_));
    timeline.load();
    for (const std::string& day : timeline.days()) {
        std::vector<TimelineFile> files;
        timeline.readAllFiles(day, files);
        for (const TimelineFile& file : files) {
            // One that has vanished or is damaged doesn't hold up the others.
            const auto failures = failures_.find(file.path());
            if (failures != failures_.end() && failures->second >= MostAttempts) continue;
            if (file.disk->presenceOf(file.path()) == Disk::Presence::No) continue;
            if (file.entry->isLocked() && !canBeLocked) continue;
            // The others wait, too: copies are played in the order in which they were made.
            if (isInUse(file)) return Result::NotReady;
            const int result = copy(file, goesOn);
            if (result != 0) return result;
            return deleteRecordFile(file) ? 0 : Result::RecordIoError;
        }
    }
    // Otherwise nobody would ask again for what only can't be read now.
    const int obstacle = findObstacle(backups, CameraChoice::wherever(source_));
    return obstacle != 0 ? obstacle : Result::RecordNoData;
}

/// The usable disks of the camera's group.
Disks RecordBackup::disks(bool forBackups) const {
    Disks found;
    for (const auto& directory : directories_.directoriesFor(source_, forBackups)) {
        if (directory->isUsable()) found.emplace_back(directory, &directory->disk());
    }
    return found;
}

/// How many parts of the file earlier attempts have brought home, by what their copies say: the same time may have been
/// recorded twice, as clocks go back, a disk may have lost the end of a copy, and copies may have other parts than
/// their original. Nothing when it may not go on.
std::optional<std::size_t> RecordBackup::countArrived(const TimelineFile& file, DiskFile& source,
                                                      const std::function<bool()>& goesOn) const {
    const auto& items = file.entry->items;
    std::vector<std::size_t> ends(items.size());  // of the longest copy that begins with a part, or 0
    for (const auto& disk : disks(false)) {
        for (const Copy& copy : findCopies(disk, file)) {
            for (std::size_t first = 0; first < items.size(); ++first) {
                if (file.entry->head.beginTime + items[first].time != copy.beginTime) continue;
                const auto data = disk->open(copy.path, FileUse::Play);  // it rests in between
                const std::int64_t begin = items[first].offset;
                const std::int64_t same = data == nullptr ? 0 : countSame(*data, copy.size, source, begin, goesOn);
                if (same < 0) return std::nullopt;
                const auto isMissing = [&](const IndexItem& item) { return item.offset + item.size > begin + same; };
                const std::size_t end = std::find_if(items.begin() + first, items.end(), isMissing) - items.begin();
                ends[first] = std::max(ends[first], end);
            }
        }
    }
    std::size_t arrived = 0;
    for (std::size_t i = 0; i <= arrived && i < items.size(); ++i) arrived = std::max(arrived, ends[i]);
    return arrived;
}

/// Locks at home what came from these parts of a file.
bool RecordBackup::lock(const TimelineFile& file, const IndexEntry& entry, std::size_t first, std::size_t end) const {
    const std::int64_t begin = entry.head.beginTime;
    const IndexItem& last = entry.items[end - 1];
    const TimeSpan time{begin + entry.items[first].time, begin + last.time + std::max(last.duration - 1, 0)};
    return setRecordsLocked(disks(false), *parseSourceFolder(file.day.source), time, true) == 0;
}

/// Somebody may have locked it while it was copied.
bool RecordBackup::lockArrived(const TimelineFile& file, std::size_t arrived) const {
    const auto begin = file.entry->items.begin(), end = begin + static_cast<std::ptrdiff_t>(arrived);
    const auto isLocked = [](const IndexItem& item) { return item.isLocked; };
    for (auto next = begin;;) {
        const auto first = std::find_if(next, end, isLocked);
        next = std::find_if_not(first, end, isLocked);
        if (first == next) return true;
        if (!lock(file, *file.entry, first - begin, next - begin)) return false;
    }
}

/// A file stays as a whole while some of it is locked, but from `next` on another one goes on at home. Where that holds
/// something locked which builds on the last key picture, this has to stay, too.
bool RecordBackup::lockKeyBefore(const TimelineFile& file, const IndexEntry& entry, std::size_t next) const {
    const auto rest = entry.items.begin() + static_cast<std::ptrdiff_t>(next);
    const auto isKey = [](const IndexItem& item) { return item.isKey; };
    const auto end = std::find_if(rest, entry.items.end(), isKey);
    const auto key = std::find_if(std::make_reverse_iterator(rest), entry.items.rend(), isKey);
    if (key == entry.items.rend() || std::none_of(rest, end, [](const IndexItem& item) { return item.isLocked; }))
        return true;
    return lock(file, entry, std::prev(key.base()) - entry.items.begin(), next);
}

int RecordBackup::startFile(const TimelineFile& file, const IndexEntry& entry, std::size_t next,
                            std::unique_ptr<RecordWriter>& writer) const {
    if (writer != nullptr && !end(*std::exchange(writer, nullptr))) return Result::RecordWriteFailed;
    if (!lockKeyBefore(file, entry, next)) return Result::RecordLockFailed;
    const IndexHead& head = file.entry->head;
    RecordRequest request{parseSourceFolder(file.day.source).value_or(source_), head.beginTime + entry.items[next].time,
                          head.timeZone, head.daylightSaving, head.stream};
    request.isCopy = true;
    RecordPlace place;
    std::shared_ptr<RecordDirectory> directory;
    int result = directories_.createFile(request, false, place, directory);
    if (result != 0) return result;
    writer = std::make_unique<RecordWriter>(std::move(place));
    result = writer->open();
    if (result != 0) {
        directory->takeBack(writer->place());
    } else {
        directory->addOld(writer->place().record());
    }
    return result;
}

int RecordBackup::copy(TimelineFile file, const std::function<bool()>& goesOn) {
    const std::string path = file.path();
    const auto source = file.disk->open(path, FileUse::Play);
    bool isStopped = false;
    const auto rest = [&] { return !(isStopped = !goesOn()); };
    if (source != nullptr && !file.disk->hasIndexes())
        file.entry = readParts(*file.disk, file.day, *file.entry, *source, rest);
    if (isStopped) return Result::RecordNotReady;
    if (source == nullptr || file.entry == nullptr) {
        ++failures_[path];
        return Result::RecordOpenFailed;
    }
    const auto arrived = countArrived(file, *source, goesOn);
    if (!arrived) return Result::RecordNotReady;
    if (!lockArrived(file, *arrived)) {
        ++failures_[file.path()];
        return Result::RecordLockFailed;
    }
    return copyFrom(*arrived, file, *source, goesOn);
}

int RecordBackup::copyFrom(std::size_t first, const TimelineFile& file, DiskFile& source,
                           const std::function<bool()>& goesOn) {
    const std::int64_t begin = file.entry->head.beginTime;
    auto entry = file.entry;
    std::unique_ptr<RecordWriter> writer;
    std::vector<std::uint8_t> packets;
    std::int64_t unsafe = 0;
    for (std::size_t i = first; i < file.entry->items.size(); ++i) {
        if (unsafe == 0) entry = asItIsNow(file);
        const IndexItem& item = entry->items[i];
        packets.resize(item.size);
        if (source.read(packets.data(), packets.size(), item.offset) != item.size) {
            ++failures_[file.path()];
            return Result::RecordIoError;
        }
        const RecordStretch stretch{begin + item.time, item.duration, item.size,  true,
                                    item.isKey,        item.isLocked, item.alarms};
        int result = writer == nullptr ? Result::RecordFileFull : writer->write(packets, stretch);
        if (result == Result::RecordFileFull) {
            result = startFile(file, *entry, i, writer);
            if (result == Result::RecordLockFailed) ++failures_[file.path()];
            if (result == 0) result = writer->write(packets, stretch);
        }
        if (result != 0) return result;
        unsafe += item.size;
        if (unsafe < (piece_ != 0 ? piece_ : writer->place().piece())) continue;
        if (!writer->makeSafe()) return Result::RecordWriteFailed;
        unsafe = 0;
        if (!goesOn()) return Result::RecordNotReady;
    }
    if (writer != nullptr && !end(*writer)) return Result::RecordWriteFailed;
    if (unsafe > 0) goesOn();  // whoever stops it now has the whole file at home
    return 0;
}

}  // namespace vexcore
