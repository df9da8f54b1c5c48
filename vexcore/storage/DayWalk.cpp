#include "vexcore/storage/DayWalk.h"

namespace vexcore {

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

}  // namespace vexcore
