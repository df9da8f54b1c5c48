#pragma once

#include <vector>

#include "vexcore/RecordDirInfo.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// The directories that an application has named, each with its state and its room now. Those that nothing can be
/// recorded into come last, as they were named.
std::vector<RecordDirInfo> reportDirectories(const std::vector<RecordDirInfo>& named, const RecordDirectories& all);

/// One entry for each local disk, ordered by name, with the room of all its directories. It fails when one of them
/// does.
std::vector<RecordDirInfo> sumUpDisks(const std::vector<RecordDirInfo>& directories);

}  // namespace vexcore
