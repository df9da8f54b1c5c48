#pragma once

#include <cstdint>
#include <string>

namespace quenor {

/// A log file of limited size. When it is full it becomes one of the copies path.1, path.2 ..., which are used in turn,
/// and a new one begins. Where it can't be renamed it is emptied.
struct RotatingFile {
    std::string path;
    std::int64_t maxSize = 10 << 20;  // bytes; the last entry may go beyond it
    int fileCount = 1;                // copies beside the file

    /// Threads may write to one path at once, through this object or others. What can't be written is lost silently.
    void append(const std::string& entry) const;
};

}  // namespace quenor
