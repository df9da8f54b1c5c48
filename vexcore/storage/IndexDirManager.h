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
    IndexDirManager(std::shared_ptr<Disk> disk, DiskKind kind);

    /// Makes some of those that are missing for so many recordings, a few at once. How many, -1 when it can't.
    int preCreate(int recordings);
    /// Gives one the path that it is wanted at. False when none waits, or something is there already.
    bool createIndexFile(const std::string& path);
    /// Takes one of a day that is over. False when enough of them wait.
    bool recycleIndexFile(const std::string& path);
    /// Deletes what others have put between them, on memory cards only. Whoever cleans a card calls it, nobody here
    /// does.
    void deleteOtherFile();

private:
    bool list(std::vector<std::string>& waiting, std::vector<std::string>* others = nullptr) const;
    bool makeEmpty(const std::string& path) const;

    const std::shared_ptr<Disk> disk_;
    const std::string folder_;
    const bool isCard_;
    std::atomic<int> wanted_{0};
};

}  // namespace vexcore
