#pragma once

#include <string>

namespace quenor {

/// Makes a folder and those above it. True when it is there afterwards.
bool makeFolder(const std::string& path);

}  // namespace quenor
