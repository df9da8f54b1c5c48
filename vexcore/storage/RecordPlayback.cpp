#include "vexcore/storage/RecordPlayback.h"

#include <algorithm>

#include "platform/TimeUnits.h"
#include "vexcore/storage/RecordCodes.h"

namespace vexcore {
namespace {

constexpr int NotReady = -9;
using quenor::SecondsPerDay;

/// Where to begin in a file to see what happened at a time: the last key picture until then, else the first one.
std::int64_t offsetAt(const IndexEntry& entry, std::int64_t time) {
    std::int64_t offset = 0;
    for (const IndexItem& item : entry.items) {
        if (entry.head.beginTime + item.time > time) break;
        if (item.isKey) offset = item.offset;
    }
    return offset;
}

}  // namespace

int RecordPlayback::open(Disks disks, RecordSource source, std::int64_t begin, std::int64_t end) {
    close();
    if (source.deviceId.empty() || source.camera == 0) return RecordInvalidDevice;
    if (disks.empty()) return RecordNoRoot;
    const bool allFailed =
        std::all_of(disks.begin(), disks.end(), [](const auto& d) { return d->state() == Disk::Failed; });
    if (allFailed) return RecordDiskUnknown;
    timeline_ = std::make_unique<RecordTimeline>(std::move(disks), std::move(source));
    begin_ = begin;
    end_ = end;
    return timeline_->load() ? start(begin) : RecordNoDeviceList;
}

void RecordPlayback::close() {
    file_ = nullptr;
    files_.clear();
}

bool RecordPlayback::isWanted(const TimelineFile& file) const {
    return file.entry->endTime() > begin_ && (end_ == 0 || file.entry->head.beginTime < end_);
}

bool RecordPlayback::loadDay(const std::string& day) {
    day_ = day;
    files_ = timeline_->filesOf(day);
    return !files_.empty();
}

/// Loads the day of the file that is open. No index may know it any more, as recordings are deleted meanwhile.
void RecordPlayback::returnTo(const TimelineFile& present) {
    loadDay(present.day.day);
    auto place = std::find_if(files_.begin(), files_.end(), [&](const TimelineFile& file) {
        return file.entry->head.fileName == present.entry->head.fileName;
    });
    if (place == files_.end()) {
        place = std::find_if(files_.begin(), files_.end(), [&](const TimelineFile& file) {
            return file.entry->head.beginTime > present.entry->head.beginTime;
        });
        place = files_.insert(place, present);
    }
    current_ = place - files_.begin();
}

/// Opens the first file that isn't over at that time.
int RecordPlayback::start(std::int64_t time) {
    file_ = nullptr;
    const auto& days = timeline_->days();
    // A file may have begun before midnight.
    for (auto day = days.lower_bound(dayName(std::max<std::int64_t>(time - SecondsPerDay, 0))); day != days.end();
         ++day) {
        if (end_ != 0 && *parseDayName(*day) >= end_) break;
        loadDay(*day);
        for (std::size_t i = 0; i < files_.size(); ++i) {
            if (files_[i].entry->endTime() <= time || !isWanted(files_[i])) continue;
            if (enter(i, offsetAt(*files_[i].entry, time))) return 0;
        }
    }
    return RecordNoData;
}

/// False for a file that can't be opened: its disk may have gone, and playback goes on with the next one.
bool RecordPlayback::enter(std::size_t number, std::int64_t offset) {
    const TimelineFile& next = files_[number];
    auto file = next.disk->open(next.path(), FileUse::Play);
    if (file == nullptr) return false;
    file_ = std::move(file);
    current_ = number;
    offset_ = lastOffset_ = offset;
    endOffset_ = entry().dataSize();
    if (end_ == 0) return true;
    // The last second that was asked for is played too.
    for (const IndexItem& item : entry().items) {
        if (entry().head.beginTime + item.time > end_) endOffset_ = std::min(endOffset_, item.offset);
    }
    return true;
}

bool RecordPlayback::enterNext() {
    for (std::size_t i = current_ + 1; i < files_.size(); ++i) {
        if (isWanted(files_[i]) && enter(i, 0)) return true;
    }
    const auto& days = timeline_->days();
    const TimelineFile present = files_[current_];
    for (auto day = days.upper_bound(day_); day != days.end(); ++day) {
        if (end_ != 0 && *parseDayName(*day) >= end_) break;
        if (!loadDay(*day)) continue;
        for (std::size_t i = 0; i < files_.size(); ++i) {
            if (isWanted(files_[i]) && enter(i, 0)) return true;
        }
    }
    if (day_ != present.day.day) returnTo(present);
    return false;
}

bool RecordPlayback::enterPrevious() {
    for (std::size_t i = current_; i-- > 0;) {
        if (isWanted(files_[i]) && enter(i, files_[i].entry->dataSize())) return true;
    }
    const auto& days = timeline_->days();
    const TimelineFile present = files_[current_];
    for (auto day = days.lower_bound(day_); day != days.begin();) {
        if (!loadDay(*--day)) continue;
        for (std::size_t i = files_.size(); i-- > 0;) {
            if (isWanted(files_[i]) && enter(i, files_[i].entry->dataSize())) return true;
        }
        if (*parseDayName(*day) + SecondsPerDay < begin_) break;
    }
    if (day_ != present.day.day) returnTo(present);
    return false;
}

/// Whether the file that was read to its end has become longer, or another one has begun.
bool RecordPlayback::grow() {
    const TimelineFile present = files_[current_];
    timeline_->load();
    returnTo(present);
    const bool hasGrown = entry().dataSize() > present.entry->dataSize();
    if (!enter(current_, offset_) && hasGrown) return false;
    return offset_ < endOffset_ || enterNext();
}

/// Whether the camera is recorded now and may still record something that was asked for.
bool RecordPlayback::isGrowing() const {
    const bool isPast = end_ != 0 && std::any_of(files_.begin(), files_.end(), [this](const TimelineFile& file) {
                            return file.entry->head.beginTime >= end_;
                        });
    return !isPast && timeline_->isGrowingSince(day_);
}

int RecordPlayback::read(char* buffer, int length) {
    if (file_ == nullptr) return RecordNotOpen;
    if (buffer == nullptr || length <= 0) return 0;
    while (offset_ >= endOffset_) {
        const bool isOver = end_ != 0 && entry().endTime() > end_;
        // Behind the last file that was known, others may have begun since.
        if (!isOver && (current_ + 1 < files_.size() ? enterNext() : grow())) continue;
        return !isOver && isGrowing() ? NotReady : 0;
    }
    const std::int64_t count = file_->read(buffer, std::min<std::int64_t>(length, endOffset_ - offset_), offset_);
    if (count <= 0) {
        offset_ = endOffset_;  // what follows on other disks can still be played
        return RecordIoError;
    }
    lastOffset_ = offset_;
    offset_ += count;
    return static_cast<int>(count);
}

int RecordPlayback::locateTime(std::int64_t time) {
    if (file_ == nullptr) return RecordNotOpen;
    time = std::max(time, begin_);
    if (end_ != 0) time = std::min(time, end_);
    if (time < entry().head.beginTime || time >= entry().endTime()) {
        // The present file stays open when there is none for that time.
        const TimelineFile present = files_[current_];
        auto file = std::move(file_);
        const int result = start(time);
        if (result == 0) return 0;
        returnTo(present);
        file_ = std::move(file);
        return result;
    }
    offset_ = lastOffset_ = offsetAt(entry(), time);
    return 0;
}

int RecordPlayback::locateNextKey() {
    if (file_ == nullptr) return RecordNotOpen;
    for (const IndexItem& item : entry().items) {
        if (!item.isKey || item.offset <= offset_ || item.offset >= endOffset_) continue;
        offset_ = lastOffset_ = item.offset;
        return 0;
    }
    return enterNext() ? 0 : RecordReadEnd;
}

int RecordPlayback::seekKeyBefore(std::int64_t offset) {
    while (true) {
        const auto& items = entry().items;
        const auto key = std::find_if(items.rbegin(), items.rend(),
                                      [&](const IndexItem& item) { return item.isKey && item.offset < offset; });
        if (key != items.rend() && entry().head.beginTime + key->time + 3 >= begin_) {
            offset_ = lastOffset_ = key->offset;
            return 0;
        }
        if (!enterPrevious()) return RecordBeforeBegin;
        offset = entry().dataSize();
    }
}

int RecordPlayback::locatePreviousKey() {
    if (file_ == nullptr) return RecordNotOpen;
    return seekKeyBefore(lastOffset_ < offset_ ? lastOffset_ : offset_);
}

int RecordPlayback::locatePreviousKey(std::int64_t time) {
    if (file_ == nullptr) return RecordNotOpen;
    if (time <= begin_) return RecordBeforeBegin;
    const int found = locateTime(time);
    if (found != 0 && found != RecordNoData) return found;
    // Behind everything, the last picture is the one before that time.
    if (found == RecordNoData) {
        while (enterNext()) {
        }
        return seekKeyBefore(entry().dataSize());
    }
    const auto& items = entry().items;
    const auto next = std::find_if(items.begin(), items.end(),
                                   [&](const IndexItem& item) { return entry().head.beginTime + item.time >= time; });
    return seekKeyBefore(next == items.end() ? entry().dataSize() : next->offset);
}

}  // namespace vexcore
