#pragma once

#include <mutex>

#include "vexcore/disks/LocalDisk.h"
#include "vexcore/disks/RemoteName.h"

namespace vexcore {

/// A share of another computer, mounted as a folder here. It takes the place where the system's tables have the share;
/// one that they don't know is mounted below the program's folder, if the settings allow the command "mount.cifs".
class ShareDisk : public LocalDisk {
public:
    explicit ShareDisk(const RemoteName& share)
        : LocalDisk(folderOf(share)), remote_(remotePath(share)), account_(share) {}

    /// Empty for a name that can't be a share.
    static std::string folderOf(const RemoteName& share);

    /// "//server/share", without the folders in it: what is mounted.
    static std::string shareItself(const RemoteName& share);
    /// Unmounts one from below the program's folder, if the settings allow "umount". It stays while a file is open
    /// there.
    static void unmount(const std::string& share);

    /// The next mounting takes this account.
    void setAccount(const RemoteName& share);

    /// Mounts the share when it isn't. Without it the place is an empty folder on this computer's own disk.
    State check() override;
    bool isOutOfReach() const override { return isOutOfReach_; }

protected:
    bool isRightDisk(std::uint64_t disk) override;

private:
    static std::string remotePath(const RemoteName& share);
    void mount();

    const std::string remote_;
    std::atomic<bool> isOutOfReach_{false};
    std::mutex mutex_;
    RemoteName account_;
    std::mutex mountMutex_;   // one mounts at a time, and whoever comes meanwhile doesn't wait for him
    bool wasSilent_ = false;  // the server, when mounting failed last
};

}  // namespace vexcore
