#pragma once

#include <memory>
#include <string>

#include "vexcore/disks/Disk.h"

namespace vexcore {

/// Where the folder lies that an application names, in the form of RemoteName where it is on another computer; empty
/// when nothing can lie there. An FTP server's root holds its password.
std::string findRoot(DiskKind kind, const std::string& diskName);

/// The disk that an application names, the same one for everybody who asks for that root; a share is mounted with the
/// account that was named last. Null where nothing can be recorded.
std::shared_ptr<Disk> findDisk(DiskKind kind, const std::string& diskName);

/// May take long: unmounts the shares that were mounted for disks and have none left.
void leaveUnusedShares();

}  // namespace vexcore
