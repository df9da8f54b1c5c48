#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "vexcore/archive/IndexCodec.h"
#include "vexcore/archive/RecordNames.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {

// Pictures of a camera lie one behind the other in files of equal size. The index of the day when a file began tells
// its name and, in nine bytes each, its pictures: a picture lies where the lengths of those before it end.

/// What an index says about one picture.
struct SnapshotIndexEntry {
    static constexpr std::size_t Size = 9;
    static constexpr std::int64_t MostBytes = 0xFFFFFF;  // of a picture

    std::int32_t timeOffset = 0;  // ms after its file's begin
    int policyType = 1;           // why it was taken: bits, 1 by plan, 2 for an alarm, 4 by hand
    std::int32_t length = 0;
    bool isDeleted = false;

    std::string encode() const;
    /// Nothing when the bytes begin with something else.
    static std::optional<SnapshotIndexEntry> parse(Bytes bytes);
    bool operator==(const SnapshotIndexEntry&) const = default;
};

/// A file of pictures, as its index tells it.
struct SnapshotFileEntry {
    std::string fileName;
    std::int64_t beginTime = 0;  // seconds
    std::vector<SnapshotIndexEntry> pictures;
    std::size_t begin = 0, itemsBegin = 0, end = 0;  // places in the index
    bool canGrow = false;                            // nothing stands behind it

    std::int64_t timeOf(const SnapshotIndexEntry& picture) const { return beginTime * 1000 + picture.timeOffset; }
    /// Milliseconds, of the last picture.
    std::int64_t lastTime() const { return pictures.empty() ? beginTime * 1000 : timeOf(pictures.back()); }
    std::int64_t dataSize() const;
};

/// All files in their order. What can't be read is passed over up to the next one.
std::vector<SnapshotFileEntry> parseSnapshotIndex(Bytes index);

/// The index of a camera's day. Each change reads what is there and keeps others out for that moment.
class SnapshotIndex {
public:
    SnapshotIndex(std::shared_ptr<Disk> disk, const RecordDay& day) : disk_(std::move(disk)), path_(day.index()) {}

    /// False when it can't be read now. A missing one holds nothing.
    bool read(std::vector<SnapshotFileEntry>& files) const;

    /// Begins another file; makes the index when it is missing.
    bool addFile(const std::string& fileName, std::int64_t beginTime) const;
    bool addPicture(SnapshotFileEntry& file, const SnapshotIndexEntry& picture) const;
    bool markDeleted(const SnapshotFileEntry& file, std::size_t picture) const;
    /// Forgets a file and its pictures; true also when it isn't there.
    bool erase(const std::string& fileName) const;
    bool sync() const;

private:
    bool write(std::size_t place, const std::string& bytes) const;

    const std::shared_ptr<Disk> disk_;
    const std::string path_;
};

}  // namespace vexcore
