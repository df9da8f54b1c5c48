#include "vexcore/disks/DiskMarks.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <vector>

#include "base/Settings.h"
#include "platform/File.h"
#include "platform/Folder.h"

namespace vexcore {
namespace {

void readMarks(const std::string& folder, std::map<std::string, bool>& works) {
    std::vector<quenor::FolderEntry> entries;
    quenor::listFolder(folder, entries);
    for (const auto& entry : entries) {
        const std::size_t separator = std::min(entry.name.find('_'), entry.name.size());
        const std::string word = entry.name.substr(separator);
        if (entry.isFolder || separator == 0 || (word != "_yes" && word != "_no")) continue;
        works[entry.name.substr(0, separator)] = word == "_yes";
        quenor::removeFile(folder + "/" + entry.name);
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
    const std::string path = folder + "/" + disk;
    if (!quenor::makeFolder(folder)) return false;
    quenor::removeFile(path + (works ? "_no" : "_yes"));
    quenor::File file;
    return file.open(path + (works ? "_yes" : "_no"), quenor::File::Write | quenor::File::Create);
}

}  // namespace vexcore
