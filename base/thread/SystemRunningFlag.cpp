#include "base/thread/SystemRunningFlag.h"

#include <atomic>
#include <mutex>

#include "base/log/DebugPrinter.h"
#include "base/log/LogFileWriter.h"
#include "base/log/LogFolder.h"
#include "base/log/SystemCommand.h"

namespace quenor {
namespace {

std::atomic<bool> running{true};

void logReason(const char* event, const std::string& reason) {
    writeFileLog(logPath("Reboot.log"), event, reason, 10'240, 2);
}

struct RebootCommand {
    std::mutex mutex;
    std::string text;
};

RebootCommand& rebootCommand() {
    static RebootCommand& command = *new RebootCommand;  // never destroyed, as a worker may restart until the very end
    return command;
}

}  // namespace

bool getSystemRunningFlag() { return running; }

void setSystemRunningFlag(bool flag, const std::string& reason) {
    DebugPrinter::print(3,
                        "\n~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~setSystemRunningFlag~~~~~~~~~~~~~~~~~~~~~~~~~~~ "
                        "Flag=%d Reason=%s\n",
                        flag, reason.c_str());
    if (!flag) logReason("SystemStop", reason);
    running = flag;
}

void setRebootCommand(const std::string& command) {
    const std::lock_guard guard(rebootCommand().mutex);
    rebootCommand().text = command + " &";
}

void reboot(const std::string& reason) {
    logReason("Reboot", reason);
    std::string command;
    {
        const std::lock_guard guard(rebootCommand().mutex);
        command = rebootCommand().text;
    }
    if (!command.empty()) runSystemCommand(command.c_str());
}

void restart(const std::string& reason) {
    logReason("Restart", reason);
    runSystemCommand("sh /factory_setting/RestartProgram.sh &");
}

}  // namespace quenor
