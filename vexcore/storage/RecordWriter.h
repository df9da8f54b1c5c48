#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "vexcore/archive/IndexWriter.h"
#include "vexcore/storage/OldRecord.h"

namespace vexcore {

/// Where a file is recorded, and what its index says of it.
struct RecordPlace {
    std::shared_ptr<Disk> disk;
    RecordDay day;
    IndexHead head;
    std::int64_t sizeLimit = 128 << 20;
    /// Files on some disks have no index; otherwise this is the entry to go on with, if there is one.
    bool hasIndex = true;
    std::optional<IndexEntry> entry;
    std::shared_ptr<DiskFile> claim = nullptr;  // keeps others from going on with it, too
    IndexKind index = IndexKind::Main;
    bool isSafeAtOnce = false;  // all that is written, as the disk may be full before it says so
    std::int64_t roomMade = 0;  // on the steady clock, when room was made for this file; 0 for none
    std::int64_t room = 0;      // how much it had then, in bytes

    std::string path() const { return day.file(head.fileName); }
    /// How much a copy should give a slow disk at once, as others wait for it, too: 4 MB of a usual file. Cameras,
    /// which write side by side, give it an eighth.
    std::int64_t piece() const { return sizeLimit / 32; }
    OldRecord record() const { return {day, index, head.fileName, head.beginTime}; }
};

/// One recorded file from its first packet to its last. Results are 0 or one of the library's record codes.
class RecordWriter {
public:
    explicit RecordWriter(RecordPlace place) : place_(std::move(place)), isSafeAtOnce_(place_.isSafeAtOnce) {}
    ~RecordWriter();

    int open();
    /// Result::RecordFileFull when it would get too large, Result::RecordTimeWentBack when the time has gone back,
    /// Result::RecordIndexOpenFailed when the same may go well later.
    int write(Bytes packets, const RecordStretch& stretch);
    /// Waits until all that was written is safe on the disk. Only then does an index of copies tell of it: what stands
    /// there has arrived, whatever happens.
    bool makeSafe();
    /// Nothing more will be written. True when its index tells all of it and only has to be closed, which may take
    /// long.
    bool finish();
    /// Any thread may close it, also one that gave up on a disk. Whether all that was written is safe there.
    bool close();
    /// From now on, what `write` has taken is safe on the disk when it returns.
    void setUpdateFlag() { isSafeAtOnce_ = true; }

    const RecordPlace& place() const { return place_; }
    /// Bytes in the file. For the thread that writes.
    std::int64_t length() const { return length_; }

private:
    bool isCopy() const { return place_.index == IndexKind::Backup; }
    int openIndex();
    bool tell(const RecordStretch& stretch);
    bool flush();
    void beginFlush();
    bool tellOfCopied();
    void markDay();
    bool canOpenFiles() const;

    RecordPlace place_;
    std::mutex mutex_;
    std::unique_ptr<DiskFile> file_;
    std::optional<IndexWriter> index_;
    std::vector<RecordStretch> copied_;  // of which the index doesn't tell yet
    std::int64_t length_ = 0;
    std::int64_t begun_ = 0;     // up to there, the disk has begun to take what was written
    std::int64_t earliest_ = 0;  // a picture that is older needs another file
    std::int64_t nextFlush_ = 0;
    std::unique_ptr<DiskFile> dayMark_;  // of a day with something locked
    bool holdsEvidence_ = false;
    std::atomic<bool> isSafeAtOnce_;
};

}  // namespace vexcore
