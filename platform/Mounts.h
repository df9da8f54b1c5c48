#pragma once

#include <string>

namespace quenor {

/// Whether a path lies at or below a place where the system's table wants a disk mounted, and none is.
bool isBelowMissingMount(const std::string& path);

/// The place where the disk is mounted that a path lies on; "/" for the system's own.
std::string mountPlace(const std::string& path);

/// Where a folder of another computer, "//server/share/folder", is mounted here or is to be, as the system's tables
/// say. Empty when they don't know it.
std::string mountedFolder(const std::string& remote);
/// Whether it is mounted there now.
bool isMountedAt(const std::string& remote, const std::string& folder);

/// Whether a path is that of a disk or partition that nothing uses: not mounted, nor is any part of it.
bool isUnusedDisk(const std::string& device);

/// Whether the disk that a path lies on is mounted for reading only.
bool isReadOnly(const std::string& path);

/// Whether a folder takes no new file because its disk has failed. After an error some file systems still say that they
/// can be written.
bool refusesFiles(const std::string& folder);

}  // namespace quenor
