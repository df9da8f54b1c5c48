#include "vexcore/disks/DiskMaker.h"

#include <map>
#include <mutex>

#include "vexcore/disks/LocalDisk.h"

namespace vexcore {
namespace {

std::shared_ptr<Disk> makeDisk(DiskKind kind, const std::string& root) {
    if (root.empty()) return nullptr;  // files would land in the system's own top folder
    switch (kind) {
        case DiskKind::Local:
            return std::make_shared<LocalDisk>(root);
        default:
            return nullptr;
    }
}

}  // namespace

std::string findRoot(DiskKind kind, const std::string& diskName) { return kind == DiskKind::Local ? diskName : ""; }

std::shared_ptr<Disk> findDisk(DiskKind kind, const std::string& root) {
    static std::mutex mutex;
    static std::map<std::pair<DiskKind, std::string>, std::weak_ptr<Disk>> known;
    const std::lock_guard guard(mutex);
    std::weak_ptr<Disk>& place = known[{kind, root}];
    std::shared_ptr<Disk> disk = place.lock();
    if (disk == nullptr) place = disk = makeDisk(kind, root);
    return disk;
}

}  // namespace vexcore
