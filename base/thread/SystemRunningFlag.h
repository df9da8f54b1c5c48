#pragma once

#include <string>

namespace quenor {

/// While this is false, every GThread of the process ends after its present turn. True at the start of the process.
bool getSystemRunningFlag();
void setSystemRunningFlag(bool flag, const std::string& reason);

// For a program that is a device of its own; nothing here calls them. Both write the reason to "Reboot.log"; they run
// nothing on this computer unless Settings::systemCommands names the whole command, with " &" at its end.

void setRebootCommand(const std::string& command);
void reboot(const std::string& reason);
void restart(const std::string& reason);

}  // namespace quenor
