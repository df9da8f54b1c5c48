#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "platform/DiskFault.h"

namespace quenor {

/// Whether a path is that of a folder, written without a slash at its end, or of something in it.
bool liesIn(std::string_view path, std::string_view folder);

/// Where a file or folder lies: a path as it is, or one in a folder that others write to as well. There no link is
/// followed and no pipe opened, as they would lead whoever reads and writes to somewhere else, or hold him for ever.
class FilePlace {
public:
    FilePlace(std::string path) : path_(std::move(path)) {}
    FilePlace(const char* path) : path_(path) {}
    /// A path at or below that folder, which may itself be reached through links. Unless the disk is 0, the folder has
    /// to lie on that one, as FileState names it. On NoDisk lies nothing, and no disk is asked.
    static constexpr std::uint64_t NoDisk = UINT64_MAX;
    FilePlace(const std::string& top, std::uint64_t disk, std::string path);
    ~FilePlace();
    FilePlace(const FilePlace&) = delete;
    FilePlace& operator=(const FilePlace&) = delete;

    const std::string& path() const { return path_; }
    bool isGuarded() const { return isGuarded_; }

    /// Whether the place was reached and its disk allows this. False sets errno.
    bool allows(DiskFault::Access access) const;

    // What the system's calls want: a folder's handle, and the name in it.
    int folder() const { return folder_; }
    const char* name() const { return name_.empty() ? path_.c_str() : name_.c_str(); }

private:
    bool enter(const std::string& name);

    const std::string path_;
    const bool isGuarded_ = false;
    int folder_ = AtWorkFolder;
    int error_ = 0;
    std::string name_;  // empty: the path

    static constexpr int AtWorkFolder = -100;  // AT_FDCWD
};

}  // namespace quenor
