#include "vexcore/disks/DiskMarks.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <vector>

#include "base/Settings.h"
#include "platform/File.h"
#include "platform/Folder.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

void readMarks(const std::string& folder, std::map<std::string, bool>& works) {
    std::vector<quenor::FolderEntry> entries;
    quenor::listFolder(folder, entries);
    for (const auto& entry : entries) {
        const std::size_t separator = std::min(entry.name.find('_'), entry.name.size());
        const std::string word = entry.name.substr(separator);
        const bool isMark =
            separator > 0 && word.size() > 1 && word.find('_', 1) == word.npos && entry.name.size() < 32;
        if (entry.isFolder || !isMark) continue;
        works[entry.name.substr(0, separator)] = word == "_yes";
        const std::string path = folder + "/" + entry.name;
        if (!quenor::removeFile(path)) DiskMarkLog.write(path, "rmFileMark failed");
    }
}

}  // namespace

bool isMarkedFailed(const std::string& path) {
    static std::mutex mutex;
    static auto& works = *new std::map<std::string, bool>;  // never destroyed: disks are written to until the very end
    const std::string& folder = quenor::Settings::instance().diskMarkFolder;
    if (folder.empty()) return false;
    const std::lock_guard guard(mutex);
    readMarks(folder, works);
    return std::any_of(works.begin(), works.end(),
                       [&](const auto& disk) { return !disk.second && path.find(disk.first) != std::string::npos; });
}

bool markDisk(const std::string& disk, bool works) {
    const std::string& folder = quenor::Settings::instance().diskMarkFolder;
    if (folder.empty() || disk.empty() || disk.find_first_of("/_") != std::string::npos) return false;
    if (!quenor::makeFolder(folder)) {
        DiskMarkLog.write(folder, "createDir failed");
        return false;
    }
    const std::string path = folder + "/" + disk, mark = path + (works ? "_yes" : "_no");
    quenor::removeFile(path + (works ? "_no" : "_yes"));
    quenor::File file;
    if (file.open(mark, quenor::File::Write | quenor::File::Create)) return true;
    DiskMarkLog.write(mark, "addFileMark failed");
    return false;
}

}  // namespace vexcore
