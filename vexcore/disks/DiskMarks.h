#pragma once

#include <string>

namespace vexcore {

// Another program of this computer may know more about its disks. It puts a file "sda_no" into the folder
// Settings::diskMarkFolder when the disk sda has failed, and "sda_yes" when it works again. Any other word counts as
// "no". The files are removed as they are read.

/// Whether the last mark of a disk whose name occurs in the path says that it has failed.
bool isMarkedFailed(const std::string& path);

/// Puts a mark there. That other program calls it, when it is built in this house.
bool markDisk(const std::string& disk, bool works);

}  // namespace vexcore
