#include "base/log/LogFolder.h"

#include "base/ProgramDirectory.h"
#include "base/Settings.h"
#include "platform/Folder.h"

namespace quenor {

std::string logPath(const std::string& name) {
    const std::string& chosen = Settings::instance().logFolder;
    std::string folder = chosen.empty() ? getProgramDirectory() + "system_log" : chosen;
    if (!folder.ends_with('/')) folder += '/';
    makeFolder(folder);
    return folder + name;
}

}  // namespace quenor
