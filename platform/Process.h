#pragma once

#include <string>
#include <vector>

namespace quenor {

/// Runs a program and waits for its end. Its arguments reach it as they are: no shell looks at them. The result is the
/// program's exit code, 128 and the signal's number when a signal ended it, -1 when it could not be started.
int runProgram(const std::string& program, const std::vector<std::string>& arguments);

}  // namespace quenor
