#include "platform/File.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <utility>

#include "platform/DiskFault.h"

namespace quenor {
namespace {

int systemMode(unsigned mode, bool isGuarded) {
    const bool reads = (mode & File::Read) != 0;
    const bool writes = (mode & File::Write) != 0;
    int flags = O_CLOEXEC | (reads && writes ? O_RDWR : writes ? O_WRONLY : O_RDONLY);
    if (mode & File::Create) flags |= O_CREAT;
    if (mode & File::New) flags |= O_EXCL;
    if (mode & File::Empty) flags |= O_TRUNC;
    if (mode & File::Append) flags |= O_APPEND;
    if (isGuarded) flags |= O_NOFOLLOW | O_NONBLOCK;
    return flags;
}

DiskFault::Access accessOf(unsigned mode) {
    return mode & (File::Write | File::Create | File::Empty) ? DiskFault::Writes : DiskFault::Reads;
}

/// What is neither a file nor a folder can wait for ever, or do something when it is opened.
bool isStrange(int folder, const char* name, int flags) {
    struct stat state;
    if (fstatat(folder, name, &state, flags) != 0 || S_ISREG(state.st_mode) || S_ISDIR(state.st_mode)) return false;
    errno = EINVAL;
    return true;
}

/// Calls until no signal interrupts.
template <typename Call>
auto uninterrupted(Call call) {
    auto result = call();
    while (result < 0 && errno == EINTR) result = call();
    return result;
}

decltype(statfs::f_type) systemOf(int handle) {
    struct statfs disk;
    return fstatfs(handle, &disk) == 0 ? disk.f_type : 0;
}

/// FAT and exFAT write zeros into all the room that they give a file: seconds of a USB stick's time.
bool growsByZeros(int handle) {
    const auto system = systemOf(handle);
    return system == MSDOS_SUPER_MAGIC || system == EXFAT_SUPER_MAGIC;
}

/// Asked for zeros in what a file holds already, a Windows server writes them.
bool isOnShare(int handle) {
    const auto system = systemOf(handle);
    return system == CIFS_SUPER_MAGIC || system == SMB2_SUPER_MAGIC;
}

/// Unless told otherwise, btrfs writes whatever changes to a new place.
bool isCopied(int handle, int& flags) {
    return systemOf(handle) == BTRFS_SUPER_MAGIC && ioctl(handle, FS_IOC_GETFLAGS, &flags) == 0 &&
           (flags & FS_NOCOW_FL) == 0;
}

}  // namespace

File::File(File&& other) noexcept : handle_(std::exchange(other.handle_, -1)), path_(std::move(other.path_)) {}

File& File::operator=(File&& other) noexcept {
    if (this == &other) return *this;
    close();
    handle_ = std::exchange(other.handle_, -1);
    path_ = std::move(other.path_);
    return *this;
}

bool File::open(const FilePlace& place, unsigned mode) {
    close();
    path_ = place.path();
    if (!place.allows(accessOf(mode))) return false;
    const bool isGuarded = place.isGuarded();
    if (isGuarded && isStrange(place.folder(), place.name(), AT_SYMLINK_NOFOLLOW)) return false;
    const auto openAs = [&](int flags) {
        return uninterrupted([&] { return openat(place.folder(), place.name(), flags, mode & Secret ? 0600 : 0644); });
    };
    const int flags = systemMode(mode, isGuarded);
    handle_ = openAs(flags);
    // Some other computer is to hand over first what it knows of the file.
    if (!isOpen() && isGuarded && errno == EWOULDBLOCK) handle_ = openAs(flags & ~O_NONBLOCK);
    if (!isOpen() || !isGuarded || !isStrange(handle_, "", AT_EMPTY_PATH)) return isOpen();
    close();
    errno = EINVAL;
    return false;
}

bool File::close() {
    // Never twice: after an interrupted close the number may already belong to another file.
    return !isOpen() || ::close(std::exchange(handle_, -1)) == 0 || errno == EINTR;
}

// A pipe or a terminal has no places to write at.

std::int64_t File::read(void* buffer, std::size_t length, std::int64_t offset) const {
    if (!DiskFault::allowsReading(path_, offset, length)) return -1;
    std::size_t done = 0;
    while (done < length) {
        char* place = static_cast<char*>(buffer) + done;
        ssize_t count = uninterrupted([&] { return pread(handle_, place, length - done, offset + done); });
        if (count < 0 && errno == ESPIPE) count = uninterrupted([&] { return ::read(handle_, place, length - done); });
        if (count < 0) return -1;
        if (count == 0) break;
        done += count;
    }
    return done;
}

bool File::write(const void* data, std::size_t length, std::int64_t offset) {
    const std::size_t fits = DiskFault::fitting(*this, offset, length);
    std::size_t done = 0;
    while (done < fits) {
        const char* place = static_cast<const char*>(data) + done;
        ssize_t count = uninterrupted([&] { return pwrite(handle_, place, fits - done, offset + done); });
        if (count < 0 && errno == ESPIPE) count = uninterrupted([&] { return ::write(handle_, place, fits - done); });
        if (count < 0) return false;
        done += count;
    }
    return done == length;
}

bool File::sync() {
    return DiskFault::allows(path_, DiskFault::Syncs) && uninterrupted([&] { return fdatasync(handle_); }) == 0;
}

void File::beginSync(std::int64_t offset, std::int64_t length) {
    if (DiskFault::allows(path_, DiskFault::BeginsSync))
        sync_file_range(handle_, offset, length, SYNC_FILE_RANGE_WRITE);
}

std::int64_t File::length() const {
    struct stat state;
    return DiskFault::allows(path_, DiskFault::Reads) && fstat(handle_, &state) == 0 ? state.st_size : -1;
}

bool File::resize(std::int64_t length) {
    return DiskFault::allows(path_, DiskFault::Writes) &&
           uninterrupted([&] { return ftruncate(handle_, length); }) == 0;
}

bool File::allocate(int mode, std::int64_t length) {
    return DiskFault::reserves(path_) && uninterrupted([&] { return fallocate(handle_, mode, 0, length); }) == 0;
}

bool File::reserve(std::int64_t length) {
    const std::int64_t present = this->length();
    if (present < 0) return false;
    const std::size_t missing = std::max<std::int64_t>(length - present, 0);
    if (DiskFault::fitting(*this, present, missing) < missing) return false;
    if (length == 0 || allocate(0, length)) return true;
    return errno == EOPNOTSUPP && (present >= length || resize(length));
}

void File::changeInPlace() {
    int flags = 0;
    if (!isCopied(handle_, flags)) return;
    flags |= FS_NOCOW_FL;
    ioctl(handle_, FS_IOC_SETFLAGS, &flags);
}

void File::giveBackRest() {
    if (growsByZeros(handle_) && lock(Lock::Exclusive)) resize(length());
}

bool File::clear(std::int64_t length) {
    if (length == 0 || growsByZeros(handle_)) return resize(0);
    if (isOnShare(handle_)) return resize(0) && reserve(length);
    int flags = 0;
    if (isCopied(handle_, flags) && !resize(0)) return false;
    changeInPlace();
    const std::int64_t present = this->length();
    const std::size_t missing = std::max<std::int64_t>(length - present, 0);
    // Given back and taken anew, the room could go to somebody else in between. On a full disk, XFS leaves a file what
    // it has by this call alone.
    if (present >= 0 && DiskFault::fitting(*this, present, missing) == missing &&
        allocate(FALLOC_FL_ZERO_RANGE, length))
        return resize(length);
    return resize(0) && reserve(length);
}

bool File::lock(Lock kind, bool wait) {
    const int operation = (kind == Lock::Shared ? LOCK_SH : LOCK_EX) | (wait ? 0 : LOCK_NB);
    return uninterrupted([&] { return flock(handle_, operation); }) == 0;
}

bool readFileState(const FilePlace& place, FileState& state) {
    struct stat found;
    const int flags = place.isGuarded() ? AT_SYMLINK_NOFOLLOW : 0;
    if (!place.allows(DiskFault::Reads) || fstatat(place.folder(), place.name(), &found, flags) != 0) return false;
    state = {found.st_size, found.st_mtim.tv_sec * 1'000'000'000 + found.st_mtim.tv_nsec, found.st_dev,
             S_ISDIR(found.st_mode), found.st_blocks * 512};
    return true;
}

bool moveFile(const FilePlace& from, const FilePlace& to, Existing existing) {
    if (!from.allows(DiskFault::Writes) || !to.allows(DiskFault::Writes)) return false;
    const unsigned flags = existing == Existing::Keep ? RENAME_NOREPLACE : 0;
    if (renameat2(from.folder(), from.name(), to.folder(), to.name(), flags) == 0) return true;
    if (errno != EINVAL || flags == 0) return false;
    // Some network file systems don't know that flag; a second name is refused by all of them when it is taken.
    if (linkat(from.folder(), from.name(), to.folder(), to.name(), 0) == 0)
        return unlinkat(from.folder(), from.name(), 0) == 0;
    // Where files have one name only, somebody else could take the new one in between.
    if (errno != EPERM && errno != EOPNOTSUPP && errno != ENOSYS) return false;
    struct stat taken;
    if (fstatat(to.folder(), to.name(), &taken, AT_SYMLINK_NOFOLLOW) == 0) errno = EEXIST;
    return errno == ENOENT && renameat(from.folder(), from.name(), to.folder(), to.name()) == 0;
}

bool removeFile(const FilePlace& place) {
    return place.allows(DiskFault::Writes) && unlinkat(place.folder(), place.name(), 0) == 0;
}

bool isDiskFailure(int error) {
    static constexpr int failures[] = {EROFS, EIO, ENODEV, ENXIO, ESTALE, ENOTCONN, EHOSTDOWN, ESHUTDOWN};
    return std::find(std::begin(failures), std::end(failures), error) != std::end(failures);
}

}  // namespace quenor
