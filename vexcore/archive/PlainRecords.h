#pragma once

#include <functional>
#include <memory>

#include "vexcore/archive/DayIndex.h"

namespace vexcore {

// Disks that know files and folders and no more have no indexes. What one would say has to be found out: the names of
// the files tell when they began, and their key pictures tell their times.

/// What an index of the day would hold, each file as a whole.
std::shared_ptr<const DayIndex::Entries> readPlainDay(Disk& disk, const RecordDay& day);

/// One of these files with its parts, as an index would tell them. `goesOn` is asked now and then, as that takes long.
/// Null when it gives false, or when something can't be read.
std::shared_ptr<const IndexEntry> readParts(Disk& disk, const RecordDay& day, const IndexEntry& whole, DiskFile& file,
                                            const std::function<bool()>& goesOn);

/// A picture at which decoding can begin.
struct KeyPicture {
    std::int64_t offset = 0;  // in the file
    std::int64_t time = 0;    // seconds
};
// Each gives the nearest one that there is where there is no such picture.

/// The last one until some time.
KeyPicture findKeyAt(DiskFile& file, const IndexEntry& entry, std::int64_t time);
/// The first one after some time.
KeyPicture findKeyAfter(DiskFile& file, const IndexEntry& entry, std::int64_t time);
/// The first one behind an offset, and the last one before it.
KeyPicture findNextKey(DiskFile& file, const IndexEntry& entry, std::int64_t offset);
KeyPicture findPreviousKey(DiskFile& file, const IndexEntry& entry, std::int64_t offset);

/// A copy of the entry, in which an item begins with that key picture.
std::shared_ptr<const IndexEntry> withKey(const IndexEntry& entry, const KeyPicture& key);

}  // namespace vexcore
