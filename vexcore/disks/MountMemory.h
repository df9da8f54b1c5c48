#pragma once

#include <string>

namespace vexcore {

/// False when a folder lay on a disk of its own at an earlier start and now lies on the one around it: the disk is
/// missing, and what would be recorded there nobody would look for. The places are kept in "recorddisks.txt" in the
/// program's folder; whoever moves recordings on purpose removes the line.
bool isWhereItWas(const std::string& folder);

/// True once in a run, after a place couldn't be kept. The log has it too.
bool takeLostPlace();

}  // namespace vexcore
