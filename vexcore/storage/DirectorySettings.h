#pragma once

#include <cstdint>
#include <string>

#include "vexcore/disks/Disk.h"

namespace vexcore {

/// A place for recordings, as an application describes it. Sizes are bytes.
struct DirectorySettings {
    std::string root;
    std::string diskName;  // the application's name for it, which may hold a password
    DiskKind kind = DiskKind::Local;
    int group = 0;
    int attribute = 1;  // 4 is for backups; those with 2 and 3 are only searched
    bool isEnabled = true;
    std::int64_t usableSpace = 0;  // 0 takes what is free
    std::int64_t fileSize = 128 << 20;
    int alarmThreshold = 0;  // percent that may be full

    bool takesRecordings() const { return isEnabled && attribute != 2 && attribute != 3; }
};

}  // namespace vexcore
