#include "vexcore/pictures/SnapshotFiles.h"

#include "vexcore/pictures/SnapshotIndex.h"

namespace vexcore {
namespace {

constexpr std::string_view Ending = ".mjpeg", RecordEnding = ".ts";

void removeIfEmpty(const std::shared_ptr<Disk>& disk, const RecordDay& day) {
    std::vector<SnapshotFileEntry> entries;
    std::vector<std::string> files;
    const bool isEmpty = SnapshotIndex(disk, day).read(entries) && entries.empty() &&
                         listSnapshotFiles(*disk, day.folder(), files) && files.empty();
    if (!isEmpty) return;
    disk->remove(day.index());
    disk->removeEmptyFolder(day.folder());
    disk->removeEmptyFolder(day.sourceFolder());
}

}  // namespace

std::string snapshotPool(const std::string& root) { return RecordDay::recordFolder(root, SnapshotTop) + "/useableDir"; }

std::string snapshotFileName(const std::string& sourceFolder, std::int64_t beginTime, int number) {
    std::string name = recordFileName(sourceFolder, beginTime);
    name.replace(name.size() - RecordEnding.size(), RecordEnding.size(), Ending);
    return number == 0 ? name : name + std::to_string(number);
}

std::optional<std::int64_t> snapshotFileTime(const std::string& name, const std::string& sourceFolder) {
    const std::size_t end = name.rfind(Ending);
    if (end == std::string::npos) return std::nullopt;
    const auto parsed = parseRecordFileName(name.substr(0, end).append(RecordEnding), sourceFolder);
    return parsed ? std::optional(parsed->beginTime) : std::nullopt;
}

bool listSnapshotFiles(Disk& disk, const std::string& folder, std::vector<std::string>& names) {
    std::vector<quenor::FolderEntry> entries;
    if (!disk.list(folder, entries)) return false;
    for (const auto& entry : entries) {
        if (!entry.isFolder && entry.name.find(Ending) != std::string::npos) names.push_back(entry.name);
    }
    return true;
}

bool recycleSnapshots(const std::shared_ptr<Disk>& disk, const RecordDay& day, const std::string& fileName) {
    const std::string path = day.file(fileName);
    // The file first: what its index still names counts as gone, but nobody would look for a file without one.
    const bool isGone = disk->move(path, snapshotPool(day.root) + "/" + fileName) || disk->remove(path) ||
                        disk->presenceOf(path) == Disk::Presence::No;
    if (!isGone || !SnapshotIndex(disk, day).erase(fileName)) return false;
    removeIfEmpty(disk, day);
    return true;
}

}  // namespace vexcore
