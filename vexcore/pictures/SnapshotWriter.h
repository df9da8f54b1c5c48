#pragma once

#include <memory>

#include "vexcore/pictures/SnapshotIndex.h"
#include "vexcore/storage/RecordWriter.h"

namespace vexcore {

/// Adds pictures to one file. Results are 0 or one of the library's record codes.
class SnapshotWriter {
public:
    explicit SnapshotWriter(const RecordPlace& place) : place_(place), index_(place.disk, place.day) {}
    ~SnapshotWriter() { close(); }

    int open();
    /// The time is milliseconds. Result::RecordFileFull when the file would get too large, Result::RecordTimeWentBack
    /// when the time has gone back.
    int write(Bytes picture, std::int64_t time, int policyType);
    void close();

private:
    bool flush();

    const RecordPlace place_;
    const SnapshotIndex index_;
    SnapshotFileEntry entry_;
    std::unique_ptr<DiskFile> file_;
    std::int64_t written_ = 0;
    std::int64_t nextFlush_ = 0;
};

}  // namespace vexcore
