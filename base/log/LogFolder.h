#pragma once

#include <string>

namespace quenor {

/// The folder of the program, with a slash at its end; Settings::programFolder can name another.
std::string getProgramDirectory();

/// Where the log of that name lies: in Settings::logFolder, else in "system_log" in the program's folder. Makes the
/// folder when it is missing.
std::string logPath(const std::string& name);

}  // namespace quenor
