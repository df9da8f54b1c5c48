#include "vexcore/archive/DayWalk.h"

#include <algorithm>

#include "vexcore/Results.h"
#include "vexcore/archive/DayIndex.h"

namespace vexcore {

Disks readableOf(const Disks& disks) {
    Disks found;
    std::copy_if(disks.begin(), disks.end(), std::back_inserter(found), [](const auto& disk) {
        std::vector<std::string> folders;
        if (disk->state() == Disk::Unknown) disk->check();  // a share may still have to be mounted
        return disk->isReadable() && (!disk->isBarePlace() || (listSources(*disk, {}, folders) && !folders.empty()));
    });
    return found;
}

bool isUnused(Disk& disk, const std::string& top) {
    if (disk.state() == Disk::Unknown) disk.check();  // as the program has just begun
    if (!disk.isReadable() || disk.isBarePlace()) return false;
    if (disk.presenceOf(RecordDay::recordFolder(disk.root(), top)) != Disk::Presence::No) return false;
    // Where the root is missing, the disk is. On a server that answers, nobody has recorded yet.
    return !disk.hasIndexes() || disk.presenceOf(disk.root()) == Disk::Presence::Yes;
}

bool listSources(Disk& disk, const CameraChoice& cameras, std::vector<std::string>& folders, const std::string& top) {
    std::vector<quenor::FolderEntry> entries;
    if (!disk.list(RecordDay::recordFolder(disk.root(), top), entries)) return false;
    for (const auto& entry : entries) {
        const auto source = entry.isFolder ? parseSourceFolder(entry.name) : std::nullopt;
        if (source && cameras.contains(*source)) folders.push_back(entry.name);
    }
    return true;
}

bool listDays(Disk& disk, const std::string& folder, const std::string& begin, const std::string& end,
              std::vector<std::string>& days, const std::string& top) {
    std::vector<quenor::FolderEntry> entries;
    if (!disk.list(RecordDay::recordFolder(disk.root(), top) + "/" + folder, entries)) return false;
    for (const auto& entry : entries) {
        if (entry.isFolder && parseDayName(entry.name) && entry.name >= begin && (end.empty() || entry.name <= end)) {
            days.push_back(entry.name);
        }
    }
    return true;
}

bool forEachDay(Disk& disk, const CameraChoice& cameras, const std::string& begin, const std::string& end,
                const std::function<bool(const RecordDay&)>& visit, const std::string& top) {
    std::vector<std::string> folders;
    bool complete = listSources(disk, cameras, folders, top);
    for (const std::string& folder : folders) {
        std::vector<std::string> days;
        complete &= listDays(disk, folder, begin, end, days, top);
        for (const std::string& day : days) {
            if (!visit({disk.root(), folder, day, top})) return false;
        }
    }
    return complete;
}

int findObstacle(const Disks& disks, const CameraChoice& cameras, const std::string& begin, const std::string& end) {
    bool canReadDays = true;
    const auto isOpen = [&](const std::shared_ptr<Disk>& disk) {
        const auto visit = [&](const RecordDay& day) {
            if (!disk->hasIndexes()) return true;  // its list has told all
            const DayIndex::Health health = DayIndex::of(disk, day)->health();
            return canReadDays = health == DayIndex::Health::Good || health == DayIndex::Health::Missing;
        };
        if (isUnused(*disk)) return true;
        return disk->isReadable() && !disk->isBarePlace() && forEachDay(*disk, cameras, begin, end, visit);
    };
    if (std::all_of(disks.begin(), disks.end(), isOpen)) return 0;
    return canReadDays ? Result::RecordNoDeviceList : Result::RecordIndexOpenFailed;
}

std::optional<int> countFiles(Disk& disk, const std::string& text) {
    int count = 0;
    const bool complete = forEachDay(disk, {}, "", "", [&](const RecordDay& day) {
        std::vector<quenor::FolderEntry> files;
        if (day.source.find(text) == std::string::npos) return true;
        if (!disk.list(day.folder(), files)) return false;
        count += std::count_if(files.begin(), files.end(), [](const auto& file) { return isRecordFile(file.name); });
        return true;
    });
    return complete ? std::optional(count) : std::nullopt;
}

}  // namespace vexcore
