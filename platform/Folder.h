#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/FilePlace.h"

namespace quenor {

// What gives false failed, and errno says why.

/// Makes a folder and those above it. True when it is there afterwards.
bool makeFolder(const std::string& path);
/// Makes only the folder itself.
bool makeSubfolder(const FilePlace& place);

struct FolderEntry {
    std::string name;
    bool isFolder = false;
    std::int64_t length = -1;  // only where lists tell it, as those of servers do
};
/// All that lies in a folder, sorted by name. A list that broke off is a failure and gives nothing.
bool listFolder(const FilePlace& place, std::vector<FolderEntry>& entries);

/// Removes a folder that holds nothing.
bool removeEmptyFolder(const FilePlace& place);

struct DiskSpace {
    std::int64_t total = 0;  // bytes
    std::int64_t free = 0;
};
/// The room on the disk that a folder lies on.
bool readDiskSpace(const std::string& path, DiskSpace& space);

}  // namespace quenor
