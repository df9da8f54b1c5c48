#include "base/log/RotatingFile.h"

#include <filesystem>
#include <mutex>
#include <system_error>

#include "base/log/StdioFile.h"
#include "platform/File.h"

namespace quenor {
namespace {

/// The first copy that is missing, else the oldest.
std::string nextCopy(const RotatingFile& file) {
    std::string next = file.path + ".1";
    auto oldest = std::filesystem::file_time_type::max();
    for (int i = 1; i <= file.fileCount; ++i) {
        std::string copy = file.path + "." + std::to_string(i);
        std::error_code missing;
        const auto time = std::filesystem::last_write_time(copy, missing);
        if (missing) return copy;
        if (time >= oldest) continue;
        oldest = time;
        next = copy;
    }
    return next;
}

bool isFull(const RotatingFile& file) {
    std::error_code missing;
    const auto size = std::filesystem::file_size(file.path, missing);
    return !missing && size > 0 && static_cast<std::int64_t>(size) >= file.maxSize;
}

}  // namespace

void RotatingFile::append(const std::string& entry) const {
    static std::mutex mutex;  // one for all files, as two objects may write to the same
    const std::lock_guard guard(mutex);
    if (isFull(*this)) moveFile(path, nextCopy(*this));
    StdioFile file;
    if (file.open(path.c_str(), StdioFile::OpenWrite)) file.write(entry.data(), static_cast<int>(entry.size()));
}

}  // namespace quenor
