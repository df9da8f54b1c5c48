#include "vexcore/disks/ShareDisk.h"

#include <algorithm>

#include "base/log/LogFolder.h"
#include "base/log/SystemCommand.h"
#include "platform/File.h"
#include "platform/Folder.h"
#include "platform/Mounts.h"

namespace vexcore {
namespace {

std::string remotePath(const RemoteName& share) { return "//" + share.server + share.folder; }

/// "//server/share", without the folders in it.
std::string shareItself(const RemoteName& share) {
    return "//" + share.server + share.folder.substr(0, share.folder.find('/', 1));
}

std::string ownPlace(const std::string& remote) { return quenor::getProgramDirectory() + "shares" + remote.substr(1); }

bool isClean(const std::string& text) {
    return std::none_of(text.begin(), text.end(), [](unsigned char c) { return c < ' '; });
}

}  // namespace

std::string ShareDisk::folderOf(const RemoteName& share) {
    const std::string remote = remotePath(share);
    const bool isShare = !share.isFtp && !share.server.empty() && share.folder.size() > 1 && isClean(remote) &&
                         (remote + "/").find("/../") == std::string::npos;
    if (!isShare) return "";
    const std::string place = quenor::mountedFolder(remote);
    return place.empty() ? ownPlace(remote) : place;
}

bool ShareDisk::isRightDisk(std::uint64_t) { return quenor::isMountedAt(remotePath(share_), root()); }

Disk::State ShareDisk::check() {
    if (!isRightDisk(0) && root() == ownPlace(remotePath(share_))) mount();
    return LocalDisk::check();
}

void ShareDisk::mount() const {
    const std::string share = shareItself(share_), place = ownPlace(share);
    if (!isClean(share_.user) || !isClean(share_.password) || !quenor::makeFolder(place)) return;
    // Everybody can read the arguments of a program.
    const std::string account = "username=" + share_.user + "\npassword=" + share_.password + "\n";
    const std::string path = place + ".account";
    quenor::removeFile(path);
    quenor::File file;
    if (file.open(path, quenor::File::Write | quenor::File::Create | quenor::File::New | quenor::File::Secret) &&
        file.write(account.data(), account.size(), 0)) {
        quenor::runSystemCommand("mount.cifs", {share, place, "-o", "nosuid,nodev,noexec,credentials=" + path});
    }
    quenor::removeFile(path);
}

}  // namespace vexcore
