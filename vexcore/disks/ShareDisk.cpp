#include "vexcore/disks/ShareDisk.h"

#include <algorithm>
#include <cerrno>

#include "base/ProgramDirectory.h"
#include "base/log/SystemCommand.h"
#include "base/net/QNSocket.h"
#include "platform/File.h"
#include "platform/Folder.h"
#include "platform/Mounts.h"
#include "platform/Resolve.h"
#include "vexcore/disks/RefusedLogins.h"

namespace vexcore {
namespace {

std::string ownPlace(const std::string& remote) { return quenor::getProgramDirectory() + "shares" + remote.substr(1); }

bool isClean(const std::string& text) {
    return std::none_of(text.begin(), text.end(), [](unsigned char c) { return c < ' '; });
}

bool answers(const std::string& server) {
    constexpr int patience = 2'000;
    constexpr std::uint16_t port = 445;
    const auto address = quenor::resolveHost(server, quenor::IPVersion::v4, patience);
    if (!address) return false;
    quenor::QNSocket socket(address->version(), quenor::SocketType::stream);
    return socket.open() && socket.connect({address->text(), port, address->version()}, patience);
}

/// The command's exit code, -1 when it didn't run.
int runMount(const RemoteName& name) {
    const std::string share = ShareDisk::shareItself(name), place = ownPlace(share);
    if (!isClean(name.user) || !isClean(name.password) || !quenor::makeFolder(place)) return -1;
    // Everybody can read the arguments of a program.
    const std::string account = "username=" + name.user + "\npassword=" + name.password + "\n";
    const std::string path = place + ".account";
    quenor::removeFile(path);
    quenor::File file;
    int result = -1;
    if (file.open(path, quenor::File::Write | quenor::File::Create | quenor::File::New | quenor::File::Secret) &&
        file.write(account.data(), account.size(), 0)) {
        // Locks stay on this computer: a server would keep everybody from writing a file that somebody has locked to
        // play or record it, whoever that is.
        result = quenor::runSystemCommand("mount.cifs",
                                          {share, place, "-o", "nosuid,nodev,noexec,nobrl,credentials=" + path});
    }
    quenor::removeFile(path);
    return result;
}

}  // namespace

std::string ShareDisk::remotePath(const RemoteName& share) { return "//" + share.server + share.folder; }

std::string ShareDisk::folderOf(const RemoteName& share) {
    const std::string remote = remotePath(share);
    const bool isShare = !share.isFtp && !share.server.empty() && share.folder.size() > 1 && isClean(remote) &&
                         (remote + "/").find("/../") == std::string::npos;
    if (!isShare) return "";
    const std::string place = quenor::mountedFolder(remote);
    return place.empty() ? ownPlace(remote) : place;
}

std::string ShareDisk::shareItself(const RemoteName& share) {
    return "//" + share.server + share.folder.substr(0, share.folder.find('/', 1));
}

void ShareDisk::unmount(const std::string& share) {
    const std::string place = ownPlace(share);
    if (quenor::isMountedAt(share, place)) quenor::runSystemCommand("umount", {place});
}

bool ShareDisk::isRightDisk(std::uint64_t) { return quenor::isMountedAt(remote_, root()); }

void ShareDisk::setAccount(const RemoteName& share) {
    const std::lock_guard guard(mutex_);
    account_ = share;
}

Disk::State ShareDisk::check() {
    if (!isRightDisk(0) && root() == ownPlace(remote_)) mount();
    const State state = LocalDisk::check();
    quenor::FileState folder;
    const auto answers = [&] { return quenor::readFileState(root(), folder) || errno == ENOENT || errno == ENOTDIR; };
    isOutOfReach_ = state != Usable && !(isRightDisk(0) && answers());
    return state;
}

/// The command fails alike for a wrong password and for a server that is off or still starting. So whoever failed at a
/// silent one comes back as soon as it answers, but only once: it may have been the password all the same.
void ShareDisk::mount() {
    const std::unique_lock turn(mountMutex_, std::try_to_lock);
    if (!turn) return;
    RemoteName name;
    {
        const std::lock_guard guard(mutex_);
        name = account_;
    }
    name.folder.resize(std::min(name.folder.find('/', 1), name.folder.size()));  // the whole share is mounted
    const bool isEarly = isRefused(name);
    if (isEarly && !(wasSilent_ && answers(name.server))) return;
    const int result = runMount(name);
    if (result == 0) return;
    errors_.log(remote_, "the share can't be mounted",
                "mount.cifs " + (result < 0 ? "didn't run" : "gave " + std::to_string(result)));
    if (result < 0) return;
    setRefused(name);
    wasSilent_ = !isEarly && !answers(name.server);
}

}  // namespace vexcore
