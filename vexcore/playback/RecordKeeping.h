#pragma once

#include "vexcore/playback/RecordTimeline.h"

namespace vexcore {

// What an application does with recordings that are there. Each does what it can on all disks and then gives 0 or the
// first failure.

/// Locks what was recorded in some time, its last second too, or unlocks it, with the key picture that it begins with.
/// No clean-up deletes a file with something locked in it. Result::RecordNoData when there is nothing to lock.
int setRecordsLocked(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time, bool locked);

/// Deletes the files that lie in some time with all that they hold, locked ones too. That time has to have an end.
/// Waits up to 5 seconds for recordings that this program has just ended.
int deleteRecords(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time);

/// Deletes one file with all that it holds, a locked one too. False, and it stays, when by now it holds more than the
/// caller knows, or more of it is locked.
bool deleteRecordFile(const TimelineFile& file);

/// Hides all that was recorded of a device at once; the room comes back later. Not while it is recorded or played, but
/// it waits as `deleteRecords` does.
int clearDevice(const Disks& disks, const std::string& deviceId);

// What somebody may do by hand who looks after disks. Nobody here does. All of it leaves alone what is locked.

/// Deletes files by their names. False at the first one that isn't there or can't go.
bool deleteRecordFiles(const Disks& disks, const std::vector<std::string>& names);
/// Deletes the earliest two hours of each camera, as far as they began before some time. The number of files.
int deleteEarliestHours(const Disks& disks, const CameraChoice& cameras, std::int64_t before);
/// Deletes the indexes of a day, not its recordings. The recorder writes them anew from these.
bool deleteIndexes(const Disks& disks, const CameraChoice& cameras, const std::string& day);
/// Takes the mark of locked days from those that have lost what was locked.
bool removeStaleMarks(const Disks& disks);

}  // namespace vexcore
