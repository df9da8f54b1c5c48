#include "base/log/RotatingFile.h"

#include <filesystem>
#include <map>
#include <mutex>
#include <system_error>
#include <utility>

#include "platform/File.h"
#include "platform/StdioFile.h"

namespace quenor {
namespace {

/// The first copy that is missing, else the oldest. One from a time to come was made before the clock was put right.
std::string nextCopy(const RotatingFile& file) {
    std::string next = file.path + ".1";
    const auto now = std::filesystem::file_time_type::clock::now();
    auto oldest = std::pair(true, std::filesystem::file_time_type::max());
    for (int i = 1; i <= file.fileCount; ++i) {
        std::string copy = file.path + "." + std::to_string(i);
        std::error_code missing;
        const auto time = std::filesystem::last_write_time(copy, missing);
        if (missing) return copy;
        const auto age = std::pair(time <= now, time);
        if (age >= oldest) continue;
        oldest = age;
        next = copy;
    }
    return next;
}

bool isFull(const RotatingFile& file) {
    std::error_code missing;
    const auto size = std::filesystem::file_size(file.path, missing);
    return !missing && size > 0 && static_cast<std::int64_t>(size) >= file.maxSize;
}

/// One lock for each path, as two objects may write to the same. A file on storage that hangs holds up no other one.
std::mutex& lockOf(const std::string& path) {
    static std::mutex mutex;
    static auto& locks = *new std::map<std::string, std::mutex>;  // never destroyed: workers write until the very end
    const std::lock_guard guard(mutex);
    return locks[std::filesystem::path(path).lexically_normal()];
}

}  // namespace

void RotatingFile::append(const std::string& entry) const {
    const std::lock_guard guard(lockOf(path));
    const bool mustEmpty = isFull(*this) && !moveFile(path, nextCopy(*this));  // else it would grow without end
    StdioFile file;
    if (file.open(path.c_str(), StdioFile::OpenWrite | (mustEmpty ? StdioFile::OpenTruncate : 0u)))
        file.write(entry.data(), static_cast<int>(entry.size()));
}

}  // namespace quenor
