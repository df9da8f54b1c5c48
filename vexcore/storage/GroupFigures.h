#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

// What directories have together.

using DirectoryList = std::vector<std::shared_ptr<RecordDirectory>>;

/// An alarm for each disk of this computer that is too full. The directories that a group has there count together, and
/// the last one that names a threshold gives it.
std::vector<StorageListener::DiskAlarm> findFullDisks(const DirectoryList& all);

/// Of the directories that work now.
struct GroupFigures {
    std::int64_t space = 0;  // bytes for recordings, in all and still to be had
    std::int64_t free = 0;
    std::int64_t speed = 0;  // bytes written in a second
    int files = 0;           // that were made for recordings, and how many of them wait for one
    int freeFiles = 0;
};

// Whoever shows the state of a recorder calls these, nobody here does.

/// 0, or Result::RecordNoDirectory when no directory belongs to the group.
int sumUpGroup(const DirectoryList& all, int group, GroupFigures& figures);
/// Where the recordings of a group can be searched and counted now.
Disks disksOf(const DirectoryList& all, int group);
/// Whether recordings go to each of these folders, into whatever group.
bool containsDirs(const DirectoryList& all, const std::vector<std::string>& roots);

}  // namespace vexcore
