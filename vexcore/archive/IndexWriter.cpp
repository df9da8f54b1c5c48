#include "vexcore/archive/IndexWriter.h"

#include <algorithm>

namespace vexcore {
namespace {

constexpr std::int64_t LongestShortDistance = 14;

}  // namespace

bool IndexWriter::begin(const IndexHead& head) {
    beginTime_ = lastItem_ = head.beginTime;
    nextIsLong_ = false;
    item_ = {};
    return index_->addEntry(head, place_);
}

void IndexWriter::resume(const IndexEntry& entry) {
    place_ = {entry.head.fileName, entry.begin, entry.end, entry.openBlock};
    beginTime_ = entry.head.beginTime;
    lastItem_ = beginTime_ + (entry.items.empty() ? 0 : entry.items.back().time);
    nextIsLong_ = !entry.items.empty();
    item_ = {};
}

/// An item can't tell that it lasts longer than three seconds: what it held beyond them would be neither locked nor
/// found.
bool IndexWriter::joins(const RecordStretch& stretch) const {
    const std::int64_t distance = stretch.time - item_.time;
    return !stretch.isVideo || (distance < 1 && item_.isKey) || (distance + stretch.seconds <= 3 && !stretch.isKey);
}

bool IndexWriter::add(const RecordStretch& stretch) {
    const RecordStretch before = item_;
    if (item_.size > 0 && joins(stretch)) {
        item_.size += stretch.size;
        item_.seconds += stretch.seconds;
        item_.isLocked = item_.isLocked || stretch.isLocked;
        item_.alarms.add(stretch.alarms);
    } else {
        if (!finishItem()) return false;
        item_ = stretch;
    }
    while (item_.size > MostBytesOfItem) {
        if (!writeItem(MostBytesOfItem)) {
            item_ = before;
            return false;
        }
        item_.size -= MostBytesOfItem;
        item_.isKey = false;
    }
    return true;
}

bool IndexWriter::finishItem() {
    if (item_.size > 0 && !writeItem(item_.size)) return false;
    item_.size = 0;
    return true;
}

bool IndexWriter::writeItem(std::int64_t size) {
    // Never back in time: readers add up the distances.
    const std::int64_t time = std::max(item_.time, lastItem_);
    const std::int64_t distance = time - lastItem_;
    IndexItem item;
    item.time = static_cast<std::int32_t>(time - beginTime_);
    item.duration = std::min(item_.seconds, 3);
    item.size = size;
    item.isKey = item_.isKey;
    item.isLocked = item_.isLocked;
    item.alarms = item_.alarms;
    const bool isLong = nextIsLong_ || distance > LongestShortDistance;
    if (!index_->addItem(encodeIndexItem(item, static_cast<std::int32_t>(distance), isLong), place_)) return false;
    nextIsLong_ = false;
    lastItem_ = time;
    return true;
}

}  // namespace vexcore
