#pragma once

#include <cstdint>
#include <cstdio>
#include <string>

namespace quenor {

/// The length of an open file with all that was written to it, -1 when it can't be told.
std::int64_t fileLength(std::FILE* file);
/// Cuts an open file or fills it up with zeros.
bool resizeFile(std::FILE* file, std::int64_t length);

/// Gives a file another name, in place of one that had it.
bool moveFile(const std::string& from, const std::string& to);

}  // namespace quenor
