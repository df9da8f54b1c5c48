// Where playback goes on from: a time, or a key picture before or behind the present place.

#include "vexcore/playback/RecordPlayback.h"

#include <algorithm>

#include "vexcore/Results.h"

namespace vexcore {

int RecordPlayback::locateTime(std::int64_t time) {
    if (!isOpen_) return Result::RecordNotOpen;
    shown_ = {};
    time = std::min(std::max(time, time_.begin), time_.end.value_or(INT64_MAX));
    const bool isInside = time >= entry().head.beginTime && time < entry().endTime() &&
                          (current_ == 0 || !files_[current_].needs(files_[current_ - 1], time));
    if (const auto offset = isInside ? offsetAt(current_, time) : std::nullopt) {
        startFrom(*offset);
        return 0;
    }
    // The present file stays open when there is none for that time.
    const TimelineFile present = files_[current_];
    auto file = std::move(file_);
    timeline_->load();  // the camera may have come to another disk since, or another day have begun
    const int result = start(time);
    if (result == 0) return 0;
    returnTo(present);
    file_ = std::move(file);
    return result;
}

/// The first key picture from an offset of the present file on.
std::optional<std::int64_t> RecordPlayback::keyFrom(std::int64_t offset) const {
    const auto& items = entry().items;
    const auto key = std::find_if(items.begin(), items.end(),
                                  [&](const IndexItem& item) { return item.isKey && item.offset >= offset; });
    return key == items.end() || key->offset >= endOffset_ ? std::nullopt : std::optional(key->offset);
}

/// Whether the present file has another one behind the present place.
bool RecordPlayback::seekNextKey() {
    learnKey(current_, [&](DiskFile& file, const IndexEntry& entry) { return findNextKey(file, entry, offset_); });
    const auto key = keyFrom(offset_ + 1);
    if (key) seek(*key);
    return key.has_value();
}

int RecordPlayback::locateNextKey() {
    if (!isOpen_) return Result::RecordNotOpen;
    shown_ = {};
    if (seekNextKey()) return 0;
    const TimelineFile present = files_[current_];
    if (current_ + 1 == files_.size() && !time_.isCutAt(entry().endTime())) {
        // It may have been recorded on since then, or another one.
        timeline_->load();
        returnTo(present);
        const bool hasGrown = entry().dataSize() > present.entry->dataSize();
        if (hasGrown && enter(current_, offset_) && seekNextKey()) return 0;
    }
    const std::int64_t place = offset_, end = endOffset_;
    while (enterNext()) {
        // It may begin with pictures that build on a key picture in the file before.
        if (const auto key = keyFrom(offset_)) {
            offset_ = lastOffset_ = *key;
            return 0;
        }
    }
    if (!files_[current_].isSameAs(present)) {
        returnTo(present);
        file_ = nullptr;
        endOffset_ = end;
        seek(place);
    }
    return Result::RecordReadEnd;
}

int RecordPlayback::seekKeyBefore(std::int64_t offset, const KeyPlace& shown) {
    while (true) {
        learnKey(current_, [&](DiskFile& file, const IndexEntry& all) { return findPreviousKey(file, all, offset); });
        const auto& items = entry().items;
        const auto key = std::find_if(items.rbegin(), items.rend(),
                                      [&](const IndexItem& item) { return item.isKey && item.offset < offset; });
        const std::string path = files_[current_].path();
        if (key != items.rend() && shown == KeyPlace{path, key->offset}) {
            offset = key->offset;
            continue;
        }
        if (key != items.rend()) {
            const std::int64_t place = key->offset;
            const bool isEarly = !files_[current_].goesOn && entry().head.beginTime + key->time < time_.begin;
            // Playback itself may begin with a key picture from before the asked time, never with an earlier one.
            if (!isEarly || place >= offsetAt(current_, time_.begin).value_or(0)) {
                seek(place);
                shown_ = {path, place};
                return 0;
            }
        }
        if (!enterPrevious()) return Result::RecordBeforeBegin;
        offset = offset_;
    }
}

/// Played backwards, a picture may take many reads, and some of what follows it, too. So the one that was located last
/// isn't located again before another one was read.
int RecordPlayback::locatePreviousKey() {
    if (!isOpen_) return Result::RecordNotOpen;
    return seekKeyBefore(std::min(lastOffset_, offset_), shown_);
}

int RecordPlayback::locatePreviousKey(std::int64_t time) {
    if (!isOpen_) return Result::RecordNotOpen;
    if (time <= time_.begin) return Result::RecordBeforeBegin;
    const int found = locateTime(time);
    const bool isBehind = found == Result::RecordNoData || found == Result::RecordOpenFailed;
    if (found != 0 && !isBehind) return found;
    // Behind everything that can be played, the last picture is the one before that time.
    while (isBehind && enterNext()) {
    }
    const auto& items = entry().items;
    const auto next = std::find_if(items.begin(), items.end(),
                                   [&](const IndexItem& item) { return entry().head.beginTime + item.time >= time; });
    const std::int64_t end = next == items.end() ? endOffset_ : std::min(next->offset, endOffset_);
    // Where there is no index, nothing else tells that the picture that was found is the last one until then.
    const int result = seekKeyBefore(found == 0 ? std::min(end, offset_ + 1) : end);
    if (found != Result::RecordOpenFailed) return result;
    isRefused_ = result == 0;  // the next read tells of it
    return isRefused_ ? 0 : found;
}

}  // namespace vexcore
