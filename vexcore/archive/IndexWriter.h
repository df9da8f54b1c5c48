#pragma once

#include <memory>

#include "vexcore/archive/DayIndex.h"

namespace vexcore {

/// What one write to a recording holds: whole packets of one or more frames.
struct RecordStretch {
    std::int64_t time = 0;  // seconds, when it begins
    int seconds = 0;        // how long it lasts
    std::int64_t size = 0;  // bytes
    bool isVideo = true;
    bool isKey = false;  // begins with a key picture
    bool isLocked = false;
    AlarmMarks alarms;
};

/// Turns what is recorded into one file into items of its entry. Each item is written when it ends, so that a process
/// that is killed leaves an index that lacks a few seconds at most; these can be read from the stream.
class IndexWriter {
public:
    explicit IndexWriter(std::shared_ptr<DayIndex> index) : index_(std::move(index)) { index_->countWriters(1); }
    ~IndexWriter() { index_->countWriters(-1); }
    IndexWriter(const IndexWriter&) = delete;
    IndexWriter& operator=(const IndexWriter&) = delete;

    bool begin(const IndexHead& head);
    /// Goes on behind the last item of an entry that is the last one of its index.
    void resume(const IndexEntry& entry);

    /// When it fails, nothing has changed, and the same stretch may be added again.
    bool add(const RecordStretch& stretch);
    /// Writes the item that is still growing. It may be tried again.
    bool finishItem();
    /// Writes the checksum of the items since the last one. The file has to be synced before.
    bool closeBlock() { return index_->closeBlock(place_) && index_->sync(); }

private:
    bool joins(const RecordStretch& stretch) const;
    void lastUntil(std::int64_t time);
    bool writeItem(std::int64_t size);

    const std::shared_ptr<DayIndex> index_;
    DayIndex::Place place_;
    std::int64_t beginTime_ = 0;
    std::int64_t lastItem_ = 0;  // when the item before the growing one began
    bool nextIsLong_ = false;
    RecordStretch item_;  // the growing one; its size is 0 when there is none
};

}  // namespace vexcore
