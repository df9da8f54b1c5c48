#include "vexcore/recording/DirectoryReport.h"

#include <algorithm>
#include <map>
#include <string>

#include "vexcore/archive/RecordConversion.h"

namespace vexcore {
namespace {

constexpr std::int64_t MiB = 1 << 20;

void addPresent(const RecordDirectory& directory, RecordDirInfo& info) {
    if (info.getUsableSpace() == 0) info.setUsableSpace(static_cast<int>(directory.totalSpace() / MiB));
    const std::int64_t free = std::clamp<std::int64_t>(directory.freeSpace() / MiB, 0, info.getUsableSpace());
    info.setFreeSpace(static_cast<int>(free));
    if (directory.disk().state() != Disk::Unknown)
        info.setStatus(directory.isUsableNow() ? Disk::Usable : Disk::Failed);
}

}  // namespace

std::vector<RecordDirInfo> reportDirectories(const std::vector<RecordDirInfo>& named, const RecordDirectories& all) {
    std::vector<RecordDirInfo> report, refused;
    const auto present = all.directories();
    for (const RecordDirInfo& each : named) {
        DirectorySettings settings;
        if (!toSettings(each, settings) || settings.lacksSpace()) {
            refused.push_back(each);
            continue;
        }
        const auto directory = std::find_if(present.begin(), present.end(), [&](const auto& candidate) {
            return candidate->settings().root == settings.root;
        });
        report.push_back(each);
        if (directory != present.end()) addPresent(**directory, report.back());
    }
    report.insert(report.end(), refused.begin(), refused.end());
    return report;
}

std::vector<RecordDirInfo> sumUpDisks(const std::vector<RecordDirInfo>& directories) {
    std::map<std::string, RecordDirInfo> disks;
    for (const RecordDirInfo& directory : directories) {
        const std::string name = directory.getDiskName();
        if (directory.getDiskType() != static_cast<int>(DiskKind::Local) || name.empty()) continue;
        const auto [known, isNew] = disks.try_emplace(name, directory);
        RecordDirInfo& disk = known->second;
        if (isNew) {
            disk.setDiskName(("disk" + name).c_str());
            continue;
        }
        if (disk.getStatus() == Disk::Usable) disk.setStatus(directory.getStatus());
        disk.setUsableSpace(disk.getUsableSpace() + directory.getUsableSpace());
        disk.setFreeSpace(disk.getFreeSpace() + directory.getFreeSpace());
    }
    std::vector<RecordDirInfo> report;
    for (const auto& [name, disk] : disks) report.push_back(disk);
    return report;
}

}  // namespace vexcore
