#pragma once

#include <memory>
#include <vector>

#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// Gives a camera its next file in one of some directories, the first that has one. What has to go for it:
/// 1. Nothing, as long as a file waits anywhere or can still be made.
/// 2. What the application has cleared.
/// 3. The earliest recording on all these disks that may go. RecordRetention says which may.
/// 4. Nothing, where somebody has deleted recordings by hand.
/// 5. The camera's own last file, when nothing else may.
/// A camera that keeps its recordings for some days gets only what costs no recording. 0 or a record code;
/// Result::RecordNoRoom when there is no room.
int findRoom(std::vector<std::shared_ptr<RecordDirectory>> directories, const RecordRequest& request, bool isCycle,
             RecordPlace& place, std::shared_ptr<RecordDirectory>& directory);

}  // namespace vexcore
