#pragma once

#include <memory>
#include <string>

#include "vexcore/disks/Disk.h"

namespace vexcore {

/// Where the folder lies that an application names, in the form of RemoteName where it is on another computer; empty
/// when nothing can lie there. An FTP server's root holds its password; a share's disk takes the account that was named
/// last.
std::string findRoot(DiskKind kind, const std::string& diskName);

/// The disk that has this root, the same one for everybody who asks. Null for a kind that nothing can be
/// recorded on.
std::shared_ptr<Disk> findDisk(DiskKind kind, const std::string& root);

/// May take long: unmounts the shares that were mounted for disks and have none left.
void leaveUnusedShares();

}  // namespace vexcore
