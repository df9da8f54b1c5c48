#pragma once

#include "vexcore/storage/RecordTimeline.h"

namespace vexcore {

// What an application does with recordings that are there. Each does what it can on all disks and then gives 0 or the
// first failure.

/// Locks what was recorded between two times, or unlocks it. No clean-up deletes a file with something locked in it.
int setRecordsLocked(const Disks& disks, const RecordSource& source, std::int64_t begin, std::int64_t end, bool locked);

/// Deletes the files that lie between two times with all that they hold, locked ones too.
int deleteRecords(const Disks& disks, const RecordSource& source, std::int64_t begin, std::int64_t end);

/// Hides all that was recorded of a device at once; the room comes back later. Not while it is recorded or played.
int clearDevice(const Disks& disks, const std::string& deviceId);

}  // namespace vexcore
