#include "vexcore/disks/DiskMaker.h"

#include <map>
#include <mutex>

#include "vexcore/disks/FtpDisk.h"
#include "vexcore/disks/LocalDisk.h"
#include "vexcore/disks/ShareDisk.h"

namespace vexcore {
namespace {

// A share lies in a folder here, whose path doesn't tell how to reach it.
std::mutex sharesMutex;
struct Share {
    RemoteName name;
    std::weak_ptr<ShareDisk> disk;
};
std::map<std::string, Share> shares;

std::shared_ptr<Disk> makeShare(const std::string& root) {
    const std::lock_guard guard(sharesMutex);
    const auto share = shares.find(root);
    if (share == shares.end()) return nullptr;
    const auto disk = std::make_shared<ShareDisk>(share->second.name);
    share->second.disk = disk;
    return disk;
}

std::shared_ptr<Disk> makeServer(const std::string& root) {
    RemoteName name;
    if (!name.parse(root) || !name.isFtp) return nullptr;
    return std::make_shared<FtpDisk>(root, FtpAccount{name.server, name.user, name.password}, name.folder);
}

std::shared_ptr<Disk> makeDisk(DiskKind kind, const std::string& root) {
    if (root.empty()) return nullptr;  // files would land in the system's own top folder
    switch (kind) {
        case DiskKind::Local:
        case DiskKind::Card:
        case DiskKind::External:
            return std::make_shared<LocalDisk>(root);
        case DiskKind::Share:
            return makeShare(root);
        case DiskKind::Ftp:
            return makeServer(root);
        default:
            return nullptr;
    }
}

}  // namespace

std::string findRoot(DiskKind kind, const std::string& diskName) {
    if (kind == DiskKind::Local || kind == DiskKind::Card || kind == DiskKind::External) return diskName;
    RemoteName name;
    if ((kind != DiskKind::Ftp && kind != DiskKind::Share) || !name.parse(diskName)) return "";
    if (kind == DiskKind::Ftp) return name.isFtp ? name.toString() : "";
    const std::string root = ShareDisk::folderOf(name);
    if (root.empty()) return root;
    std::shared_ptr<ShareDisk> disk;  // if it is the last one, it ends behind the lock
    const std::lock_guard guard(sharesMutex);
    Share& share = shares[root];
    share.name = name;
    disk = share.disk.lock();
    if (disk != nullptr) disk->setAccount(name);
    return root;
}

std::shared_ptr<Disk> findDisk(DiskKind kind, const std::string& root) {
    static std::mutex mutex;
    // Never destroyed: disks are written to until the very end.
    static auto& known = *new std::map<std::pair<DiskKind, std::string>, std::weak_ptr<Disk>>;
    const std::lock_guard guard(mutex);
    std::weak_ptr<Disk>& place = known[{kind, root}];
    std::shared_ptr<Disk> disk = place.lock();
    if (disk == nullptr) place = disk = makeDisk(kind, root);
    return disk;
}

void leaveUnusedShares() {
    std::map<std::string, bool> isUsed;  // disks may lie in several folders of a share
    {
        const std::lock_guard guard(sharesMutex);
        for (const auto& [root, share] : shares) {
            isUsed[ShareDisk::shareItself(share.name)] |= !share.disk.expired();
        }
    }
    for (const auto& [share, isStillUsed] : isUsed) {
        if (!isStillUsed) ShareDisk::unmount(share);
    }
}

}  // namespace vexcore
