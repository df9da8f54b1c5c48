#include "platform/Program.h"

#include <unistd.h>

#include <filesystem>
#include <system_error>

namespace quenor {

std::string programFolder() {
    std::error_code failed;
    const std::string program = std::filesystem::read_symlink("/proc/self/exe", failed).string();
    return failed ? "./" : program.substr(0, program.rfind('/') + 1);
}

int processId() { return getpid(); }

std::size_t computerMemory() {
    return static_cast<std::size_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
}

}  // namespace quenor
