#pragma once

#include <cstdint>
#include <string>
#include <vector>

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
    bool operator==(const DirectorySettings&) const = default;

    bool isForBackups() const { return attribute == 4; }
    bool takesRecordings() const { return isEnabled && attribute != 2 && attribute != 3; }
    /// Whether it is to be recorded onto and nobody says what room it has: an FTP server doesn't tell that.
    bool lacksSpace() const { return kind == DiskKind::Ftp && takesRecordings() && usableSpace <= 0; }
};

/// Those that take recordings, each folder of a group once, by its last description. Groups that name the same folder
/// share the room that they have there in all: with a room of its own, each would clear away what another has made.
std::vector<DirectorySettings> joinFolders(const std::vector<DirectorySettings>& named);

}  // namespace vexcore
