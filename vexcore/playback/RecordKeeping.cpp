#include "vexcore/playback/RecordKeeping.h"

#include <algorithm>

#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/EndingRecording.h"
#include "vexcore/archive/PlainRecords.h"
#include "vexcore/archive/RecordPool.h"
#include "vexcore/archive/RecordRepair.h"

namespace vexcore {
namespace {

bool hasIndexes(const std::shared_ptr<Disk>& disk) { return disk->hasIndexes(); }

/// Nothing can be locked or deleted on a server, so one that is off isn't waited for again.
bool isWorthAsking(const Disk& disk) { return !disk.hangs() && (disk.hasIndexes() || disk.isReadable()); }

/// Calls `work` for each day that may hold something of the time, on a server until it fails. Servers come last, as one
/// may have to be waited for.
template <typename Work>
int forDays(Disks disks, const CameraChoice& cameras, const TimeSpan& time, int failure, Work work) {
    const auto servers = std::stable_partition(disks.begin(), disks.end(), hasIndexes);
    if (servers == disks.begin()) return Result::RecordNoRoot;
    int result = 0;
    for (const auto& disk : disks) {
        const auto visit = [&](const RecordDay& day) {
            const bool done = work(disk, day);
            if (!done && result == 0) result = failure;
            return done || disk->hasIndexes();
        };
        const bool isDone = isUnused(*disk) || (isWorthAsking(*disk) &&
                                                forEachDay(*disk, cameras, time.firstDay(), time.lastDay(), visit));
        if (!isDone && result == 0) result = Result::RecordNoDayList;
    }
    return result;
}

/// On a server nothing can be locked or deleted by its time, and whoever wants that has to know.
template <typename Choice>
bool hasNone(Disk& server, const RecordDay& day, Choice isWanted) {
    const auto entries = readPlainDay(server, day);
    return entries != nullptr && std::none_of(entries->begin(), entries->end(), isWanted);
}

bool isAnyLocked(const std::shared_ptr<Disk>& disk, const RecordDay& day) {
    for (const IndexKind kind : AllIndexes) {
        const auto index = DayIndex::of(disk, day, kind);
        const auto entries = index->read();
        // One that can't be read may hold something locked.
        if (entries == nullptr && disk->presenceOf(index->path()) != Disk::Presence::No) return true;
        if (entries != nullptr &&
            std::any_of(entries->begin(), entries->end(), [](const auto& e) { return e.isLocked(); })) {
            return true;
        }
    }
    return false;
}

/// Whoever locks something has the mark open until its index tells of it. It stays as long.
void removeStaleMark(const std::shared_ptr<Disk>& disk, const RecordDay& day) {
    if (isAnyLocked(disk, day) || !disk->remove(day.lockMark())) return;
    // A recording may just have ended with something locked.
    if (isAnyLocked(disk, day)) disk->open(day.lockMark(), FileUse::Append);
}

/// The recordings of a day that no index tells of.
std::vector<IndexEntry> findStrays(const std::shared_ptr<Disk>& disk, const RecordDay& day) {
    std::set<std::string> known;
    for (const IndexKind kind : AllIndexes) {
        const auto entries = DayIndex::of(disk, day, kind)->read();
        if (entries == nullptr) continue;
        for (const IndexEntry& entry : *entries) known.insert(entry.head.fileName);
    }
    std::vector<quenor::FolderEntry> files;
    disk->list(day.folder(), files);
    std::vector<IndexEntry> strays;
    for (const auto& file : files) {
        const auto name = known.contains(file.name) ? std::nullopt : parseRecordFileName(file.name, day.source);
        if (name) strays.push_back({.head = headFromName(file.name, name->beginTime), .items = {}, .checks = {}});
    }
    return strays;
}

bool isUsed(Disk& disk, const RecordDay& day) {
    std::vector<quenor::FolderEntry> files;
    return !disk.list(day.folder(), files) || std::any_of(files.begin(), files.end(), [&](const auto& file) {
        return isRecordFile(file.name) && disk.open(day.file(file.name), FileUse::Alone) == nullptr;
    });
}

/// Whether an index doesn't tell all that it did, or has gone.
bool isDamaged(const std::shared_ptr<Disk>& disk, const RecordDay& day) {
    const auto index = DayIndex::of(disk, day);
    const auto entries = index->read();
    const bool isBroken = entries != nullptr && std::any_of(entries->begin(), entries->end(),
                                                            [](const IndexEntry& entry) { return entry.isBroken; });
    const DayIndex::Health health = index->health();
    return isBroken || health == DayIndex::Health::Damaged ||
           (health == DayIndex::Health::Missing && !findStrays(disk, day).empty());
}

/// Brings a damaged index in order, so that it tells what there is. Not while somebody records into that day.
void repairIndex(const std::shared_ptr<Disk>& disk, const RecordDay& day) {
    if (isUsed(*disk, day)) return;
    repairDay(disk, day, [&](const std::string& name) { RecordPool::discard(*disk, day.file(name)); });
}

bool lockDay(const std::shared_ptr<Disk>& disk, const RecordDay& day, const TimeSpan& time, bool locked, int& count) {
    if (locked && isDamaged(disk, day)) repairIndex(disk, day);
    const auto openMark = [&] { return disk->open(day.lockMark(), FileUse::Append); };
    auto mark = locked ? openMark() : nullptr;
    if (locked && mark == nullptr) {
        disk->open(day.lockMark(), FileUse::Play);  // waits for whoever is just removing it
        mark = openMark();
    }
    bool done = true;
    for (const IndexKind kind : AllIndexes) {
        const auto index = DayIndex::of(disk, day, kind);
        if (disk->presenceOf(index->path()) != Disk::Presence::No) done &= index->setLocked(time, locked, count);
    }
    mark = nullptr;
    removeStaleMark(disk, day);
    return done;
}

/// Deletes those of a day's files that `isWanted` names, locked ones too.
template <typename Choice>
bool deleteFrom(const std::shared_ptr<Disk>& disk, const RecordDay& day, Choice isWanted) {
    if (isDamaged(disk, day) || !findStrays(disk, day).empty()) repairIndex(disk, day);
    bool done = true;
    for (const IndexKind kind : AllIndexes) {
        const auto index = DayIndex::of(disk, day, kind);
        const auto entries = index->read();
        if (entries == nullptr) done &= disk->presenceOf(index->path()) == Disk::Presence::No;
        if (entries == nullptr) continue;
        for (const IndexEntry& entry : *entries) {
            if (!isWanted(entry)) continue;
            const std::string path = day.file(entry.head.fileName);
            bool isKept = false;
            const auto moveAway = [&](const IndexEntry& present) {
                isKept = !isWanted(present);  // since it was read, somebody may have gone on in that file
                return !isKept && (RecordPool::discard(*disk, path) || disk->presenceOf(path) == Disk::Presence::No);
            };
            done &= index->erase(entry.head.fileName, moveAway) || isKept;
        }
    }
    removeStaleMark(disk, day);
    const auto strays = findStrays(disk, day);
    return done && std::none_of(strays.begin(), strays.end(), isWanted);
}

/// False for one that isn't there, is locked or in use.
bool deleteUnlocked(const std::shared_ptr<Disk>& disk, const RecordDay& day, const std::string& name) {
    if (!disk->hasIndexes()) return disk->remove(day.file(name));
    bool isGone = false;
    const auto moveAway = [&](const IndexEntry& entry) {
        isGone = isGone || (!entry.isLocked() && RecordPool::discard(*disk, day.file(name)));
        return isGone;
    };
    for (const IndexKind kind : AllIndexes) {
        const auto index = DayIndex::of(disk, day, kind);
        if (disk->presenceOf(index->path()) == Disk::Presence::Yes && !index->erase(name, moveAway)) return false;
    }
    return isGone;
}

bool isUsed(Disk& disk, const std::string& folder) {
    std::vector<std::string> days;
    return !listDays(disk, folder, "", "", days) || std::any_of(days.begin(), days.end(), [&](const std::string& day) {
        return isUsed(disk, RecordDay{disk.root(), folder, day});
    });
}

/// The first pictures of some time may build on a key picture in the file before. Without that, nobody could see them.
void lockKeyBefore(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time, bool locked) {
    for (const auto& [source, folders] : findSources(disks, cameras)) {
        const RecordTimeline timeline(folders, time);
        std::vector<TimelineFile> files;
        for (auto day = timeline.days().begin(); files.empty() && day != timeline.days().end(); ++day)
            files = timeline.filesOf(*day);
        for (const TimelineFile& file : files) {
            const IndexEntry& entry = *file.entry;
            if (entry.endTime() > time.begin || !file.disk->hasIndexes()) break;
            const auto key =
                std::find_if(entry.items.rbegin(), entry.items.rend(), [](const auto& i) { return i.isKey; });
            // What was locked together with the pictures before it stays so.
            const bool isAlone =
                key == entry.items.rend() || std::next(key) == entry.items.rend() || !std::next(key)->isLocked;
            const std::int64_t begin = entry.head.beginTime + (key == entry.items.rend() ? 0 : key->time);
            int count = 0;
            if (locked || isAlone) lockDay(file.disk, file.day, {begin, entry.endTime()}, locked, count);
        }
    }
}

}  // namespace

int setRecordsLocked(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time, bool locked) {
    TimeSpan seconds = time;
    if (!time.isEmpty() && time.end) ++*seconds.end;
    int count = 0;
    const auto isMeant = [&](const IndexEntry& entry) {
        return seconds.touches(entry.head.beginTime, entry.endTime());
    };
    const auto lock = [&](const std::shared_ptr<Disk>& disk, const RecordDay& day) {
        if (!disk->hasIndexes()) return !locked || hasNone(*disk, day, isMeant);
        return lockDay(disk, day, seconds, locked, count);
    };
    const int result =
        forDays(disks, cameras, seconds, locked ? Result::RecordLockFailed : Result::RecordUnlockFailed, lock);
    if (count > 0) lockKeyBefore(disks, cameras, seconds, locked);
    return result == 0 && locked && count == 0 ? Result::RecordNoData : result;
}

int deleteRecords(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time) {
    if (!time.end) return Result::RecordInvalidDate;
    EndingRecording::await(cameras);
    const auto isMeant = [&](const IndexEntry& entry) { return time.holds(entry.head.beginTime, entry.endTime()); };
    const auto erase = [&](const std::shared_ptr<Disk>& disk, const RecordDay& day) {
        return disk->hasIndexes() ? deleteFrom(disk, day, isMeant) : hasNone(*disk, day, isMeant);
    };
    return forDays(disks, cameras, time, Result::RecordIoError, erase);
}

bool deleteRecordFile(const TimelineFile& file) {
    if (!file.disk->hasIndexes()) {
        quenor::FileState state;
        return file.disk->presenceOf(file.path(), state) == Disk::Presence::Yes &&
               state.length - file.entry->dataSize() < std::int64_t{PacketSize} && file.disk->remove(file.path());
    }
    const auto countLocked = [](const IndexEntry& entry) {
        return std::count_if(entry.items.begin(), entry.items.end(), [](const auto& item) { return item.isLocked; });
    };
    const auto isKnown = [&](const IndexEntry& entry) {
        return entry.head.fileName == file.entry->head.fileName && entry.dataSize() <= file.entry->dataSize() &&
               countLocked(entry) <= countLocked(*file.entry);
    };
    return deleteFrom(file.disk, file.day, isKnown) && file.disk->presenceOf(file.path()) == Disk::Presence::No;
}

bool deleteRecordFiles(const Disks& disks, const std::vector<std::string>& names) {
    return std::all_of(names.begin(), names.end(), [&](const std::string& name) {
        const auto parsed = parseRecordFileName(name);
        return parsed && isNamePart(name) && std::any_of(disks.begin(), disks.end(), [&](const auto& disk) {
                   const std::string source = sourceFolderName(parsed->source);
                   return deleteUnlocked(disk, {disk->root(), source, dayName(parsed->beginTime)}, name);
               });
    });
}

int clearDevice(const Disks& disks, const std::string& deviceId) {
    if (std::none_of(disks.begin(), disks.end(), hasIndexes)) return Result::RecordNoRoot;
    if (deviceId.empty() || !isNamePart(deviceId)) return Result::InvalidDevice;
    CameraChoice device;
    device.deviceId = deviceId;
    EndingRecording::await(device);
    int result = 0;
    for (const auto& disk : disks) {
        if (isUnused(*disk)) continue;
        std::vector<std::string> folders;
        const bool isListed = isWorthAsking(*disk) && listSources(*disk, device, folders);
        if (!isListed && result == 0) result = Result::RecordNoDeviceList;
        if (!disk->hasIndexes()) {
            if (!folders.empty() && result == 0) result = Result::RecordIoError;
            continue;
        }
        for (const std::string& folder : folders) {
            const std::string path = RecordDay::recordFolder(disk->root()) + "/" + folder;
            std::string cleared = path + "_move";
            while (disk->presenceOf(cleared) == Disk::Presence::Yes) cleared += "_move";  // one that isn't emptied yet
            if ((isUsed(*disk, folder) || !disk->move(path, cleared)) && result == 0) result = Result::RecordIoError;
        }
    }
    return result;
}

int deleteEarliestHours(const Disks& disks, const CameraChoice& cameras, std::int64_t before) {
    int count = 0;
    for (const auto& [source, folders] : findSources(disks, cameras)) {
        const RecordTimeline timeline(folders, {0, before});
        std::optional<std::int64_t> first;
        for (const std::string& day : timeline.days()) {
            for (const TimelineFile& file : timeline.filesOf(day)) {
                const IndexHead& head = file.entry->head;
                if (file.entry->isLocked()) continue;
                if (head.beginTime - first.value_or(head.beginTime) > 2 * quenor::SecondsPerHour) break;
                first = first.value_or(head.beginTime);
                count += deleteUnlocked(file.disk, file.day, head.fileName) ? 1 : 0;
            }
        }
    }
    return count;
}

bool deleteIndexes(const Disks& disks, const CameraChoice& cameras, const std::string& day) {
    bool done = true;
    for (const auto& disk : disks) {
        done &= forEachDay(*disk, cameras, day, day, [&](const RecordDay& place) {
            if (DayIndex::of(disk, place)->isGrowing() || isAnyLocked(disk, place)) return true;
            for (const IndexKind kind : AllIndexes) {
                const std::string path = place.index(kind);
                done &= disk->presenceOf(path) == Disk::Presence::No || disk->remove(path);
            }
            return true;
        });
    }
    return done;
}

bool removeStaleMarks(const Disks& disks) {
    bool done = true;
    for (const auto& disk : disks) {
        done &= forEachDay(*disk, {}, "", "", [&](const RecordDay& day) {
            const bool isMarked = disk->presenceOf(day.lockMark()) == Disk::Presence::Yes;
            if (!isMarked || DayIndex::of(disk, day)->isGrowing() || isAnyLocked(disk, day)) return true;
            done &= disk->remove(day.lockMark());
            return true;
        });
    }
    return done;
}

}  // namespace vexcore
