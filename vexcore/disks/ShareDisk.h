#pragma once

#include "vexcore/disks/LocalDisk.h"
#include "vexcore/disks/RemoteName.h"

namespace vexcore {

/// A share of another computer, mounted as a folder here. It takes the place where the system's tables have the share;
/// one that they don't know is mounted below the program's folder, if the settings allow the command "mount.cifs". It
/// stays mounted.
class ShareDisk : public LocalDisk {
public:
    explicit ShareDisk(const RemoteName& share) : LocalDisk(folderOf(share)), share_(share) {}

    /// Empty for a name that can't be a share.
    static std::string folderOf(const RemoteName& share);

    /// Mounts the share when it isn't. Without it the place is an empty folder on this computer's own disk.
    State check() override;

protected:
    bool isRightDisk(std::uint64_t disk) override;

private:
    void mount() const;

    const RemoteName share_;
};

}  // namespace vexcore
