#pragma once

#include <string>

namespace quenor {

/// Where the log of that name lies: in Settings::logFolder, else in "system_log" in the program's folder. Makes the
/// folder when it is missing.
std::string logPath(const std::string& name);

}  // namespace quenor
