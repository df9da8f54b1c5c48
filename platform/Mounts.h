#pragma once

#include <string>

namespace quenor {

/// Whether a path lies at or below a place where the system's table wants a disk mounted, and none is.
bool isBelowMissingMount(const std::string& path);

/// The place where the disk is mounted that a path lies on; "/" for the system's own.
std::string mountPlace(const std::string& path);

/// Whether the disk that a path lies on is mounted for reading only.
bool isReadOnly(const std::string& path);

}  // namespace quenor
