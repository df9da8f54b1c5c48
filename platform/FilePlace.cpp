#include "platform/FilePlace.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <utility>

namespace quenor {
namespace {

constexpr int Entering = O_PATH | O_DIRECTORY | O_CLOEXEC;

/// Why a folder can't be used as one of that disk, 0 if it can.
int findError(int folder, std::uint64_t disk) {
    struct stat state;
    if (disk == 0) return 0;
    if (fstat(folder, &state) != 0) return errno;
    return state.st_dev == disk ? 0 : ENODEV;
}

}  // namespace

bool liesIn(std::string_view path, std::string_view folder) {
    return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

FilePlace::FilePlace(const std::string& top, std::uint64_t disk, std::string path)
    : path_(std::move(path)), isGuarded_(true), name_(".") {
    static_assert(AtWorkFolder == AT_FDCWD);
    const std::string_view above = std::string_view(top).substr(0, top.find_last_not_of('/') + 1);
    const bool isBelow = liesIn(path_, above);
    const std::string_view below = std::string_view(path_).substr(isBelow ? above.size() : 0);
    name_.reserve(path_.size());  // while nothing is open: should memory run out later, it would stay so
    folder_ = isBelow && disk != NoDisk ? open(top.c_str(), Entering) : -1;
    error_ = !isBelow ? EINVAL : disk == NoDisk ? ENODEV : folder_ < 0 ? errno : findError(folder_, disk);
    for (std::size_t begin = 0; error_ == 0 && begin < below.size();) {
        const std::size_t end = std::min(below.find('/', begin), below.size());
        const std::string_view next = below.substr(begin, end - begin);
        begin = end + 1;
        if (next.empty()) continue;
        if (next == "..")
            error_ = EINVAL;
        else if (name_ != "." && !enter(name_))
            break;
        name_ = next;
    }
}

bool FilePlace::enter(const std::string& name) {
    const int next = openat(folder_, name.c_str(), Entering | O_NOFOLLOW);
    if (next < 0)
        error_ = errno;
    else
        close(std::exchange(folder_, next));
    return next >= 0;
}

FilePlace::~FilePlace() {
    if (folder_ >= 0) close(folder_);
}

bool FilePlace::allows(DiskFault::Access access) const {
    if (!DiskFault::allows(path_, access)) return false;
    if (error_ != 0) errno = error_;
    return error_ == 0;
}

}  // namespace quenor
