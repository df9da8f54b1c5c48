#pragma once

#include <string>
#include <vector>

namespace quenor {

// Run something on this computer, if Settings::systemCommands names it, and wait for its end. The result is the exit
// code; -1 when it isn't named or can't be started.

/// For whatever holds a name or a path: no shell looks at the arguments.
int runSystemCommand(const std::string& program, const std::vector<std::string>& arguments);

/// For constant texts only, since the shell runs whatever they say.
int runSystemCommand(const char* commandLine);

}  // namespace quenor
