#pragma once

#include <string>

namespace quenor {

/// The folder of the running program, with a slash at its end.
std::string programFolder();

/// The number of this process.
int processId();

}  // namespace quenor
