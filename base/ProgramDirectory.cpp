#include "base/ProgramDirectory.h"

#include "base/Settings.h"
#include "platform/Program.h"

namespace quenor {

std::string getProgramDirectory() {
    const std::string& chosen = Settings::instance().programFolder;
    if (chosen.empty()) return programFolder();
    return chosen.ends_with('/') ? chosen : chosen + "/";
}

}  // namespace quenor
