#include "platform/File.h"

#include <sys/stat.h>
#include <unistd.h>

namespace quenor {

std::int64_t fileLength(std::FILE* file) {
    struct stat state;
    return std::fflush(file) == 0 && fstat(fileno(file), &state) == 0 ? state.st_size : -1;
}

bool resizeFile(std::FILE* file, std::int64_t length) { return ftruncate(fileno(file), length) == 0; }

bool moveFile(const std::string& from, const std::string& to) { return std::rename(from.c_str(), to.c_str()) == 0; }

}  // namespace quenor
