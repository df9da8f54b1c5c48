#include "vexcore/storage/GroupFigures.h"

#include <algorithm>
#include <map>

#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/Results.h"
#include "vexcore/storage/DiskSpaceSummary.h"

namespace vexcore {

std::vector<StorageListener::DiskAlarm> findFullDisks(const DirectoryList& all) {
    std::map<std::pair<int, std::string>, DiskSpaceSummary> disks;
    for (const auto& directory : all) {
        const DirectorySettings settings = directory->settings();
        if (settings.kind != DiskKind::Local || !directory->isUsable()) continue;
        DiskSpaceSummary& disk = disks[{settings.group, settings.diskName}];
        disk.total += directory->totalSpace();
        disk.free += directory->freeSpace();
        if (settings.alarmThreshold > 0) disk.alarmThreshold = settings.alarmThreshold;
    }
    std::vector<StorageListener::DiskAlarm> alarms;
    for (const auto& [disk, space] : disks) {
        if (space.isTooFull())
            alarms.push_back({RecorderAlarm::DiskFull, disk.second, "disk", disk.first, StorageListener::AnyAttribute});
    }
    return alarms;
}

int sumUpGroup(const DirectoryList& all, int group, GroupFigures& figures) {
    figures = {};
    bool isThere = false;
    for (const auto& directory : all) {
        if (directory->settings().group != group) continue;
        isThere = true;
        if (!directory->isUsableNow()) continue;
        const RecordDirectory::FileCounts files = directory->fileCounts();
        figures.space += directory->totalSpace();
        figures.free += directory->freeSpace();
        figures.speed += directory->writeSpeed();
        figures.files += files.all;
        figures.freeFiles += files.free;
    }
    return isThere ? 0 : Result::RecordNoDirectory;
}

Disks disksOf(const DirectoryList& all, int group) {
    Disks found;
    for (const auto& directory : all) {
        if (directory->settings().group == group && directory->isUsableNow())
            found.emplace_back(directory, &directory->disk());
    }
    return found;
}

bool containsDirs(const DirectoryList& all, const std::vector<std::string>& roots) {
    return std::all_of(roots.begin(), roots.end(), [&](const std::string& root) {
        return std::any_of(all.begin(), all.end(),
                           [&](const auto& directory) { return directory->settings().root == root; });
    });
}

}  // namespace vexcore
