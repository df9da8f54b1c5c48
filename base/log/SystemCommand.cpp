#include "base/log/SystemCommand.h"

#include <algorithm>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "platform/Process.h"

namespace quenor {
namespace {

bool isAllowed(const std::string& command) {
    const auto& named = Settings::instance().systemCommands;
    if (std::find(named.begin(), named.end(), command) != named.end()) return true;
    DebugPrinter::print(1, "\"%s\" was not run: Settings::systemCommands doesn't name it\n", command.c_str());
    return false;
}

}  // namespace

int runSystemCommand(const std::string& program, const std::vector<std::string>& arguments) {
    return isAllowed(program) ? runProgram(program, arguments) : -1;
}

int runSystemCommand(const char* commandLine) {
    return isAllowed(commandLine) ? runProgram("/bin/sh", {"-c", commandLine}) : -1;
}

}  // namespace quenor
