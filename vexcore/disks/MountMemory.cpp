#include "vexcore/disks/MountMemory.h"

#include <mutex>

#include "base/log/LogFolder.h"
#include "base/log/StdioFile.h"
#include "platform/Mounts.h"

namespace vexcore {

bool isWhereItWas(const std::string& folder) {
    static std::mutex mutex;
    const std::lock_guard guard(mutex);
    const std::string path = quenor::getProgramDirectory() + "recorddisks.txt";
    const std::string place = quenor::mountPlace(folder);
    const std::string ending = "\t" + folder;
    quenor::StdioFile file;
    if (file.open(path.c_str(), quenor::StdioFile::OpenRead)) {
        for (const std::string& line : file.readLines()) {
            if (line.ends_with(ending)) return place.size() + ending.size() >= line.size();
        }
    }
    if (place == "/") return true;
    const std::string line = place + ending + "\n";
    if (file.open(path.c_str(), quenor::StdioFile::OpenWrite)) file.write(line.data(), static_cast<int>(line.size()));
    return true;
}

}  // namespace vexcore
