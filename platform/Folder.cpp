#include "platform/Folder.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <memory>
#include <system_error>

#include "platform/DiskFault.h"
#include "platform/File.h"

namespace quenor {
namespace {

struct FolderCloser {
    void operator()(DIR* folder) const { closedir(folder); }
};

/// Links count as files: nobody follows them out of the folder.
bool isFolder(DIR* folder, const dirent& entry) {
    if (entry.d_type != DT_UNKNOWN) return entry.d_type == DT_DIR;
    struct stat state;
    return fstatat(dirfd(folder), entry.d_name, &state, AT_SYMLINK_NOFOLLOW) == 0 && S_ISDIR(state.st_mode);
}

}  // namespace

bool makeFolder(const std::string& path) {
    if (!DiskFault::allows(path, DiskFault::Writes)) return false;
    std::error_code failed;
    std::filesystem::create_directories(path, failed);
    const int error = failed.value();
    if (std::filesystem::is_directory(path, failed)) return true;
    errno = error;
    return false;
}

bool makeSubfolder(const FilePlace& place) {
    if (!place.allows(DiskFault::Writes)) return false;
    if (mkdirat(place.folder(), place.name(), 0777) == 0) return true;
    const int error = errno;
    FileState state;
    const bool isThere = error == EEXIST && readFileState(place, state) && state.isFolder;
    errno = error;
    return isThere;
}

bool listFolder(const FilePlace& place, std::vector<FolderEntry>& entries) {
    entries.clear();
    if (!place.allows(DiskFault::Reads)) return false;
    const int flags = O_RDONLY | O_DIRECTORY | O_CLOEXEC | (place.isGuarded() ? O_NOFOLLOW : 0);
    const int handle = openat(place.folder(), place.name(), flags);
    if (handle < 0) return false;
    const std::unique_ptr<DIR, FolderCloser> folder(fdopendir(handle));
    if (folder == nullptr) {  // for want of memory
        const int error = errno;
        close(handle);
        errno = error;
        return false;
    }
    std::vector<FolderEntry> found;
    errno = 0;
    while (const dirent* entry = readdir(folder.get())) {
        const std::string name = entry->d_name;
        if (name != "." && name != "..") found.push_back({name, isFolder(folder.get(), *entry)});
        errno = 0;
    }
    if (errno != 0) return false;
    std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
    entries = std::move(found);
    return true;
}

bool removeEmptyFolder(const FilePlace& place) {
    return place.allows(DiskFault::Writes) && unlinkat(place.folder(), place.name(), AT_REMOVEDIR) == 0;
}

bool readDiskSpace(const std::string& path, DiskSpace& space) {
    struct statvfs state;
    if (!DiskFault::allows(path, DiskFault::Reads) || statvfs(path.c_str(), &state) != 0) return false;
    const std::int64_t block = state.f_frsize;
    space = {static_cast<std::int64_t>(state.f_blocks) * block, static_cast<std::int64_t>(state.f_bavail) * block};
    return true;
}

}  // namespace quenor
