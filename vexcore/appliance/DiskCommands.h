#pragma once

#include <string>

namespace vexcore {

// What is done to a partition of this computer, "/dev/sda1", by programs that Settings::systemCommands has to name. The
// result is the program's exit code; -1 when none ran, as for a partition that is in use. DiskOperations formats and
// repairs; tuning and mounting are for the program of a recorder that gets new disks, and nothing here does them.

/// File systems go by numbers: 2 is FAT, 3 ext2, 4 ext3, 8 ext4. Another one gives -1.
int formatDisk(const std::string& partition, int fileSystem);
/// For ext2, ext3 and ext4.
int repairDisk(const std::string& partition);
/// Ends the checks that the system makes now and then before it mounts one of these, which may take hours. This one may
/// be in use.
int tuneDisk(const std::string& partition);
/// Mounts one with NTFS. Where, the script decides by the name.
int mountDisk(const std::string& partition, const std::string& name);

}  // namespace vexcore
