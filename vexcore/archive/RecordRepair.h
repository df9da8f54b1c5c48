#pragma once

#include <functional>
#include <string>
#include <vector>

#include "vexcore/archive/DayIndex.h"

namespace vexcore {

/// Brings the index of a camera's day in line with the files beside it, as a killed process, a power cut or a bad
/// sector leaves them: every key picture tells its time, so the stream tells all but alarms and locks, which stay as
/// far as the index tells them. Files that somebody records are left alone. A file that stands in no index and holds no
/// picture goes to `giveBack`. False when the day can't be read or written now; nothing of it may then be judged as
/// empty.
bool repairDay(const std::shared_ptr<Disk>& disk, const RecordDay& day,
               const std::function<void(const std::string& fileName)>& giveBack);

}  // namespace vexcore
