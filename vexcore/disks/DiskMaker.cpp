#include "vexcore/disks/DiskMaker.h"

#include <map>
#include <mutex>

#include "vexcore/disks/FtpDisk.h"
#include "vexcore/disks/LocalDisk.h"
#include "vexcore/disks/ShareDisk.h"

namespace vexcore {
namespace {

struct KnownDisk {
    std::weak_ptr<Disk> disk;
    std::string share;  // that it lies on, maybe with others; empty for other kinds
};
std::mutex knownDisksMutex;
// By their roots. Never destroyed: disks are written to until the very end.
auto& knownDisks = *new std::map<std::pair<DiskKind, std::string>, KnownDisk>;

std::shared_ptr<Disk> makeDisk(DiskKind kind, const std::string& root, const RemoteName& name) {
    if (kind == DiskKind::Share) return std::make_shared<ShareDisk>(name);
    if (kind != DiskKind::Ftp) return std::make_shared<LocalDisk>(root);
    return std::make_shared<FtpDisk>(root, FtpAccount{name.server, name.user, name.password}, name.folder);
}

}  // namespace

std::string findRoot(DiskKind kind, const std::string& diskName) {
    if (kind == DiskKind::Local || kind == DiskKind::Card || kind == DiskKind::External) return diskName;
    RemoteName name;
    if ((kind != DiskKind::Ftp && kind != DiskKind::Share) || !name.parse(diskName)) return "";
    if (kind == DiskKind::Ftp) return name.isFtp ? name.toString() : "";
    return ShareDisk::folderOf(name);
}

std::shared_ptr<Disk> findDisk(DiskKind kind, const std::string& diskName) {
    const std::string root = findRoot(kind, diskName);
    if (root.empty()) return nullptr;  // files would land in the system's own top folder
    RemoteName name;
    name.parse(diskName);  // which a folder of this computer doesn't need
    const std::lock_guard guard(knownDisksMutex);
    KnownDisk& known = knownDisks[{kind, root}];
    std::shared_ptr<Disk> disk = known.disk.lock();
    if (disk == nullptr) known.disk = disk = makeDisk(kind, root, name);
    if (kind == DiskKind::Share) {
        known.share = ShareDisk::shareItself(name);
        static_cast<ShareDisk&>(*disk).setAccount(name);
    }
    return disk;
}

void leaveUnusedShares() {
    std::map<std::string, bool> isUsed;  // disks may lie in several folders of a share
    {
        const std::lock_guard guard(knownDisksMutex);
        for (const auto& [root, known] : knownDisks) {
            if (!known.share.empty()) isUsed[known.share] |= !known.disk.expired();
        }
    }
    for (const auto& [share, isStillUsed] : isUsed) {
        if (!isStillUsed) ShareDisk::unmount(share);
    }
}

}  // namespace vexcore
