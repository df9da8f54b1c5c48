#include "vexcore/disks/MountMemory.h"

#include <atomic>
#include <cerrno>
#include <mutex>

#include "base/ProgramDirectory.h"
#include "platform/Mounts.h"
#include "platform/StdioFile.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

enum Places { Kept, Lost, Told };
std::atomic<Places> places{Kept};

}  // namespace

bool isWhereItWas(const std::string& folder) {
    static std::mutex mutex;
    const std::lock_guard guard(mutex);
    const std::string path = quenor::getProgramDirectory() + "recorddisks.txt";
    const std::string place = quenor::mountPlace(folder);
    const std::string ending = "\t" + folder;
    quenor::StdioFile file;
    const bool isOpen = file.open(path.c_str(), quenor::StdioFile::OpenRead);
    const bool isForbidden = !isOpen && errno == EACCES;  // another user's, who knew where the disk was
    if (isOpen) {
        for (const std::string& line : file.readLines()) {
            if (line.ends_with(ending)) return place.size() + ending.size() >= line.size();
        }
    }
    if (place == "/" && !isForbidden) return true;
    const std::string line = place + ending + "\n";
    const int size = static_cast<int>(line.size());
    if (!isForbidden && file.open(path.c_str(), quenor::StdioFile::OpenWrite) && file.write(line.data(), size) == size)
        return true;
    Places kept = Kept;
    if (places.compare_exchange_strong(kept, Lost))
        DirectoryLog.write(folder, path + " can't be written: the next start won't notice that a disk is missing");
    return true;
}

bool takeLostPlace() {
    Places lost = Lost;
    return places.compare_exchange_strong(lost, Told);
}

}  // namespace vexcore
