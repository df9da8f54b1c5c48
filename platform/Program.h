#pragma once

#include <cstddef>
#include <string>

namespace quenor {

/// The folder of the running program, with a slash at its end.
std::string programFolder();

/// The number of this process.
int processId();

/// How much memory the computer has, in bytes.
std::size_t computerMemory();

}  // namespace quenor
