#include "platform/DiskFault.h"

#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "platform/File.h"

namespace quenor {
namespace {

constexpr std::int64_t BlockSize = 4096;

std::atomic<int> faultCount{0};
std::mutex mutex;
std::condition_variable changed;
std::vector<DiskFault*> faults;

}  // namespace

DiskFault::DiskFault(const std::string& folder, Kind kind, std::int64_t room)
    : folder_(folder.substr(0, folder.find_last_not_of('/') + 1)), kind_(kind), room_(room) {
    const std::lock_guard guard(mutex);
    faults.push_back(this);
    ++faultCount;
}

DiskFault::~DiskFault() {
    std::unique_lock guard(mutex);
    faults.erase(std::find(faults.begin(), faults.end(), this));
    --faultCount;
    changed.notify_all();
    changed.wait(guard, [this] { return waiting_ == 0; });
}

void DiskFault::awaitCall() {
    std::unique_lock guard(mutex);
    changed.wait(guard, [this] { return waiting_ > 0; });
}

DiskFault* DiskFault::find(const std::string& path) {
    const auto found =
        std::find_if(faults.begin(), faults.end(), [&](DiskFault* f) { return liesIn(path, f->folder_); });
    return found == faults.end() ? nullptr : *found;
}

bool DiskFault::allows(const std::string& path, Access access) {
    if (faultCount == 0) return true;
    std::unique_lock guard(mutex);
    DiskFault* fault = find(path);
    if (fault == nullptr) return true;
    if (fault->kind_ == Stuck) {
        ++fault->waiting_;
        changed.notify_all();
        changed.wait(guard, [&] { return std::find(faults.begin(), faults.end(), fault) == faults.end(); });
        --fault->waiting_;
        changed.notify_all();
    }
    errno = fault->kind_ == Gone ? EIO : fault->kind_ == ReadOnly && access != Reads ? EROFS : 0;
    return errno == 0;
}

bool DiskFault::touches(std::int64_t offset, std::size_t length) const {
    return kind_ == BadBlock && offset < room_ + BlockSize && offset + static_cast<std::int64_t>(length) > room_;
}

bool DiskFault::allowsReading(const std::string& path, std::int64_t offset, std::size_t length) {
    if (faultCount == 0) return true;
    if (!allows(path, Reads)) return false;
    const std::lock_guard guard(mutex);
    const DiskFault* fault = find(path);
    if (fault == nullptr || !fault->touches(offset, length)) return true;
    errno = EIO;
    return false;
}

std::size_t DiskFault::fitting(const File& file, std::int64_t offset, std::size_t length) {
    if (faultCount == 0) return length;
    if (!allows(file.path(), Writes)) return 0;
    const std::int64_t present = file.length();
    const std::lock_guard guard(mutex);
    DiskFault* fault = find(file.path());
    const std::int64_t end = offset + static_cast<std::int64_t>(length);
    if (fault != nullptr && fault->touches(offset, length)) {
        if (offset > fault->room_ || end < fault->room_ + BlockSize) {
            errno = EIO;
            return 0;
        }
        fault->room_ = -BlockSize;
    }
    if (fault != nullptr && fault->kind_ == Short && end > fault->room_) {
        errno = ENOSPC;
        return 0;
    }
    if (fault == nullptr || fault->kind_ != Full) return length;
    const std::int64_t growth = std::max<std::int64_t>(end - std::max(present, offset), 0);
    const std::int64_t missing = std::max<std::int64_t>(growth - fault->room_, 0);
    fault->room_ -= growth - missing;
    if (missing > 0) errno = ENOSPC;
    return length - missing;
}

bool DiskFault::reserves(const std::string& path) {
    if (faultCount == 0) return true;
    const std::lock_guard guard(mutex);
    const DiskFault* fault = find(path);
    errno = EOPNOTSUPP;
    return fault == nullptr || fault->kind_ != Grudging;
}

}  // namespace quenor
