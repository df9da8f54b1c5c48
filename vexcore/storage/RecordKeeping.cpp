#include "vexcore/storage/RecordKeeping.h"

#include <algorithm>

#include "platform/TimeUnits.h"
#include "vexcore/storage/DayWalk.h"
#include "vexcore/storage/RecordCodes.h"
#include "vexcore/storage/RecordPool.h"

namespace vexcore {
namespace {

using quenor::SecondsPerDay;

/// Calls `work` for each day that may hold something of the time.
template <typename Work>
int forDays(const Disks& disks, const RecordSource& source, std::int64_t begin, std::int64_t end, int failure,
            Work work) {
    if (disks.empty()) return RecordNoRoot;
    int result = 0;
    for (const auto& disk : disks) {
        const auto visit = [&](const RecordDay& day) {
            if (!work(disk, day) && result == 0) result = failure;
            return true;
        };
        const std::string first = dayName(std::max<std::int64_t>(begin - SecondsPerDay, 0));
        if (!forEachDay(*disk, source, first, end == 0 ? "" : dayName(end), visit) && result == 0)
            result = RecordNoDayList;
    }
    return result;
}

bool isAnyLocked(const std::shared_ptr<Disk>& disk, const RecordDay& day) {
    for (const IndexKind kind : {IndexKind::Main, IndexKind::Backup, IndexKind::Repaired}) {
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

bool lockDay(const std::shared_ptr<Disk>& disk, const RecordDay& day, std::int64_t begin, std::int64_t end,
             bool locked) {
    // The mark is there before anything is locked, and until nothing is any more.
    if (locked && disk->open(day.lockMark(), FileUse::Append) == nullptr) return false;
    bool done = true;
    for (const IndexKind kind : {IndexKind::Main, IndexKind::Backup, IndexKind::Repaired}) {
        const auto index = DayIndex::of(disk, day, kind);
        if (disk->presenceOf(index->path()) != Disk::Presence::No) done &= index->setLocked(begin, end, locked);
    }
    if (!isAnyLocked(disk, day)) disk->remove(day.lockMark());
    return done;
}

bool isUsed(Disk& disk, const std::string& folder) {
    std::vector<std::string> days;
    listDays(disk, folder, "", "", days);
    for (const std::string& name : days) {
        const RecordDay day{disk.root(), folder, name};
        std::vector<quenor::FolderEntry> files;
        disk.list(day.folder(), files);
        for (const auto& file : files) {
            if (isRecordFile(file.name) && disk.open(day.file(file.name), FileUse::Alone) == nullptr) return true;
        }
    }
    return false;
}

}  // namespace

int setRecordsLocked(const Disks& disks, const RecordSource& source, std::int64_t begin, std::int64_t end,
                     bool locked) {
    const auto lock = [&](const std::shared_ptr<Disk>& disk, const RecordDay& day) {
        return lockDay(disk, day, begin, end, locked);
    };
    return forDays(disks, source, begin, end, locked ? RecordLockFailed : RecordUnlockFailed, lock);
}

int deleteRecords(const Disks& disks, const RecordSource& source, std::int64_t begin, std::int64_t end) {
    const auto erase = [&](const std::shared_ptr<Disk>& disk, const RecordDay& day) {
        bool done = true;
        for (const IndexKind kind : {IndexKind::Main, IndexKind::Backup, IndexKind::Repaired}) {
            const auto index = DayIndex::of(disk, day, kind);
            const auto entries = index->read();
            if (entries == nullptr) continue;
            for (const IndexEntry& entry : *entries) {
                if (entry.head.beginTime < begin || (end != 0 && entry.endTime() > end)) continue;
                const std::string path = day.file(entry.head.fileName);
                const std::string bin = RecordPool::binFolder(disk->root());
                const bool moved = disk->makeFolder(bin) && disk->move(path, bin + "/" + entry.head.fileName);
                const bool gone = moved || disk->presenceOf(path) == Disk::Presence::No;
                done &= gone && index->erase(entry.head.fileName);
            }
        }
        if (!isAnyLocked(disk, day)) disk->remove(day.lockMark());
        return done;
    };
    return forDays(disks, source, begin, end, RecordIoError, erase);
}

int clearDevice(const Disks& disks, const std::string& deviceId) {
    if (disks.empty()) return RecordNoRoot;
    if (deviceId.empty() || !isNamePart(deviceId)) return RecordInvalidDevice;
    int result = 0;
    for (const auto& disk : disks) {
        std::vector<std::string> folders;
        if (!listSources(*disk, {deviceId, "", 0}, folders) && result == 0) result = RecordNoDeviceList;
        for (const std::string& folder : folders) {
            const std::string path = RecordDay::recordFolder(disk->root()) + "/" + folder;
            if ((isUsed(*disk, folder) || !disk->move(path, path + "_move")) && result == 0) result = RecordIoError;
        }
    }
    return result;
}

}  // namespace vexcore
