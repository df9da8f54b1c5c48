#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "vexcore/disks/Disk.h"

namespace vexcore {

/// Empty indexes that wait on a disk for the next day of a camera. At midnight all cameras need one at once, and they
/// get it also when others have filled the disk.
class IndexDirManager {
public:
    explicit IndexDirManager(std::shared_ptr<Disk> disk);

    /// Makes some of those that are missing for so many recordings, a few at once. How many, -1 when it can't.
    int preCreate(int recordings);
    /// Gives one the path that it is wanted at. False when none waits, or something is there already.
    bool createIndexFile(const std::string& path);
    /// Takes one of a day that is over. False when enough of them wait.
    bool recycleIndexFile(const std::string& path);

private:
    bool list(std::vector<std::string>& waiting) const;
    bool makeEmpty(const std::string& path) const;

    const std::shared_ptr<Disk> disk_;
    const std::string folder_;
    std::atomic<int> wanted_{0};
};

}  // namespace vexcore
