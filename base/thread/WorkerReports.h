#pragma once

#include <string>

namespace quenor {

// What went wrong with worker threads, each kind in a log of its own in the program's folder. GThread writes the first
// one; the others are for a program that watches its threads, as nothing here does.

/// "ThreadException.log"
void writeThreadException(const std::string& text);
/// "ThreadHeartBeatError.log"
void writeHeartbeatError(const std::string& text);
/// "ThreadCostTime.log"
void writeThreadCostTime(const std::string& text);

}  // namespace quenor
