#pragma once

#include <memory>
#include <string>

#include "vexcore/disks/Disk.h"

namespace vexcore {

/// The disk that an application names, the same one for everybody who names it so. Null for a kind that nothing can be
/// recorded on.
std::shared_ptr<Disk> findDisk(DiskKind kind, const std::string& root);

}  // namespace vexcore
