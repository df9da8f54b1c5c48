#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

#include "vexcore/disks/Disk.h"

namespace vexcore {

// Whole files and folders, between disks of any kind. For a program that brings its own files or pictures to an FTP
// server, or fetches some: the folder that they lie in here is the root of a LocalDisk. What fails stops there, and
// what was done until then stays. A file takes the place of one with its name once all of it is there.

/// Makes a file of bytes that are at hand, such as a picture.
bool storeFile(Disk& disk, const std::string& path, const void* data, std::size_t length);

/// The other folder has to be there.
bool copyFile(Disk& from, const std::string& path, Disk& to, const std::string& target);
/// With all that lies in it. What the other folder holds besides stays.
bool copyFolder(Disk& from, const std::string& folder, Disk& to, const std::string& target);

/// The bytes of all files in a folder and below; nothing when one of them isn't known.
std::optional<std::int64_t> measureFolder(Disk& disk, const std::string& folder);

/// With all that lies in it. Never the disk's root, and nothing at all when something in it can't be listed.
bool removeFolder(Disk& disk, const std::string& folder);

}  // namespace vexcore
