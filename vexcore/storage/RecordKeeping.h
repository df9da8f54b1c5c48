#pragma once

#include "vexcore/storage/RecordTimeline.h"

namespace vexcore {

// What an application does with recordings that are there. Each does what it can on all disks and then gives 0 or the
// first failure.

/// Locks what was recorded in some time, its last second too, or unlocks it. No clean-up deletes a file with something
/// locked in it. -728 when there is nothing to lock.
int setRecordsLocked(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time, bool locked);

/// Deletes the files that lie in some time with all that they hold, locked ones too. That time has to have an end.
int deleteRecords(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time);

/// Hides all that was recorded of a device at once; the room comes back later. Not while it is recorded or played.
int clearDevice(const Disks& disks, const std::string& deviceId);

}  // namespace vexcore
