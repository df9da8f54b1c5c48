#include "platform/Folder.h"

#include <filesystem>
#include <system_error>

namespace quenor {

bool makeFolder(const std::string& path) {
    std::error_code failed;
    std::filesystem::create_directories(path, failed);
    return std::filesystem::is_directory(path, failed);
}

}  // namespace quenor
