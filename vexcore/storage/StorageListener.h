#pragma once

#include <string>

#include "vexcore/archive/RecordNames.h"

namespace vexcore {

/// Somebody who wants to know how the disks are. Called by the threads that watch them, with no lock held.
/// `RecordDirectories::watch` passes on what a directory says: each function needs a line there.
class StorageListener {
public:
    virtual ~StorageListener() = default;
    struct DiskAlarm {
        int code = 0;  // as RecorderAlarm in IAlarmListenerEx.h names them
        std::string diskName;
        std::string sourceName;  // "SDCard", "NasDisk", "FtpDisk" or empty
        int group = 0;
        int attribute = 0;
    };
    static constexpr int AnyAttribute = -1;  // for what concerns the whole group

    virtual void onDiskAlarm(const DiskAlarm& alarm) = 0;
    /// A camera has found no room on the disks that it is recorded onto. It is told each time that the camera tries.
    virtual void onNoRoom(const RecordSource&) {}
    /// The clock has jumped ahead; for a day nothing is deleted for its age.
    virtual void onClockJump() {}
    /// Where disks are mounted can't be kept for the next start.
    virtual void onLostPlace() {}
};

}  // namespace vexcore
