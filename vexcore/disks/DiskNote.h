#pragma once

#include <optional>
#include <string>

#include "vexcore/disks/Disk.h"

namespace vexcore {

// Short texts that a disk keeps for whoever uses it next.

/// Empty when there is none, nothing when the disk can't tell now.
std::optional<std::string> readNote(Disk& disk, const std::string& path);

/// After a power cut there is the old text or the new one.
bool writeNote(Disk& disk, const std::string& path, const std::string& text);

}  // namespace vexcore
