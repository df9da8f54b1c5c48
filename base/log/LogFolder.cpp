#include "base/log/LogFolder.h"

#include "base/Settings.h"
#include "platform/Folder.h"
#include "platform/Program.h"

namespace quenor {
namespace {

std::string withSlash(const std::string& folder) { return folder.ends_with('/') ? folder : folder + "/"; }

}  // namespace

std::string getProgramDirectory() {
    const std::string& chosen = Settings::instance().programFolder;
    return chosen.empty() ? programFolder() : withSlash(chosen);
}

std::string logPath(const std::string& name) {
    const std::string& chosen = Settings::instance().logFolder;
    const std::string folder = chosen.empty() ? getProgramDirectory() + "system_log/" : withSlash(chosen);
    makeFolder(folder);
    return folder + name;
}

}  // namespace quenor
