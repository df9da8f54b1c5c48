#include "vexcore/archive/IndexWriter.h"

#include <algorithm>

namespace vexcore {
namespace {

constexpr std::int64_t LongestShortDistance = 14;
constexpr int LongestItem = 3;  // seconds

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

/// What an item held beyond the seconds that it can tell would be neither locked nor found.
bool IndexWriter::joins(const RecordStretch& stretch) const {
    const std::int64_t distance = stretch.time - item_.time;
    const bool hasRoom = distance + std::max(stretch.seconds, 1) <= LongestItem;
    return !stretch.isVideo || (distance < 1 && item_.isKey) || (hasRoom && !stretch.isKey);
}

/// Lengths don't add up to it: a stretch of less than half a second counts as none.
void IndexWriter::lastUntil(std::int64_t time) {
    const std::int64_t seconds = time - item_.time;
    if (seconds > item_.seconds) item_.seconds = static_cast<int>(seconds);
}

bool IndexWriter::add(const RecordStretch& stretch) {
    const RecordStretch before = item_;
    if (item_.size > 0 && joins(stretch)) {
        lastUntil(stretch.time + stretch.seconds);
        item_.size += stretch.size;
        item_.isLocked = item_.isLocked || stretch.isLocked;
        item_.alarms.add(stretch.alarms);
    } else {
        if (stretch.time <= item_.time + LongestItem) lastUntil(stretch.time);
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
    item.duration = std::min(item_.seconds, LongestItem);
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
