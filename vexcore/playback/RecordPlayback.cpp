#include "vexcore/playback/RecordPlayback.h"

#include <algorithm>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/StorageParams.h"
#include "vexcore/disks/BadSectors.h"
#include "vexcore/disks/RemoteName.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/playback/RecordCopies.h"

namespace vexcore {
namespace {

constexpr std::int64_t LongestMove = 60 * quenor::Second;
constexpr int MostLooks = 5;  // at a day again, for files that have gone from it

/// Whether a disk isn't there, or only its place is: then that tells nothing of its files.
bool isTakenOut(Disk& disk) {
    return disk.isBarePlace() || (disk.hasIndexes() && disk.presenceOf(disk.root()) != Disk::Presence::Yes);
}

}  // namespace

int RecordPlayback::open(const Disks& disks, const CameraChoice& camera, const TimeSpan& time) {
    close();
    if (!camera.isOneCamera()) return Result::InvalidDevice;
    if (disks.empty()) return Result::RecordNoRoot;
    if (readableOf(disks).empty()) return Result::RecordDiskUnknown;
    timeline_ = std::make_unique<RecordTimeline>(disks, camera, time);
    time_ = time;
    const int result = timeline_->load() ? start(time.begin) : Result::RecordNoDeviceList;
    isOpen_ = result == 0;
    const bool isNothing = result == Result::RecordNoData;
    const int obstacle = isNothing ? findObstacle(disks, camera, time.firstDay(), time.lastDay()) : 0;
    return obstacle != 0 ? obstacle : result;
}

void RecordPlayback::close() {
    isOpen_ = false;
    file_ = nullptr;
    files_.clear();
    tidied_.clear();
    timeline_ = nullptr;  // it holds the disks
    lastGrowth_.reset();
    shown_ = {};
}

/// Without the files that say nothing new: whatever follows them goes on where the one before them ended.
bool RecordPlayback::loadDay(const std::string& day) {
    if (day_ != day) comparison_ = {};
    day_ = day;
    files_.clear();
    for (TimelineFile& file : timeline_->filesOf(day, judgeCopies())) {
        // A disk that failed at once may have kept less of the same second.
        if (!files_.empty() && files_.back().order == file.order && comparison_.isRepeated(file, files_.back()))
            files_.pop_back();
        if (files_.empty() || !comparison_.isRepeated(files_.back(), file)) files_.push_back(std::move(file));
    }
    return !files_.empty();
}

CopyJudge RecordPlayback::judgeCopies() {
    return [this](const TimelineFile& file, const TimelineFile& copy) {
        return !file.isCopy || comparison_.isRepeated(file, copy);
    };
}

/// Loads the day of the file that is open. No index may know it any more, as recordings are deleted meanwhile.
void RecordPlayback::returnTo(const TimelineFile& present) {
    loadDay(present.day.day);
    const auto isPresent = [&](const TimelineFile& file) { return file.isSameAs(present); };
    if (std::none_of(files_.begin(), files_.end(), isPresent)) {
        const auto isLater = [&](const TimelineFile& file) { return file.order >= present.order; };
        files_.insert(std::find_if(files_.begin(), files_.end(), isLater), present);
        if (!present.isCopy) leaveOutCopies(files_, judgeCopies());  // it may just have come home
    }
    current_ = std::find_if(files_.begin(), files_.end(), isPresent) - files_.begin();
}

/// Where nothing but the file itself tells its key pictures, one is looked for and stands in its entry from then on.
void RecordPlayback::learnKey(std::size_t number, const KeyFinder& find) {
    TimelineFile& file = files_[number];
    if (file.disk->hasIndexes()) return;
    const auto data = file.disk->open(file.path(), FileUse::Read);
    if (data != nullptr) file.entry = withKey(*file.entry, find(*data, *file.entry));
}

/// Where to begin in a file to see what happened at a time: the last key picture until then, else the first one. In a
/// gap it is what was recorded next, if that still belongs to what is played.
std::optional<std::int64_t> RecordPlayback::offsetAt(std::size_t number, std::int64_t time) {
    const std::int64_t begin = files_[number].entry->head.beginTime;
    if (time <= begin) return 0;
    learnKey(number, [&](DiskFile& file, const IndexEntry& entry) { return findKeyAt(file, entry, time); });
    std::int64_t offset = 0, end = begin;
    for (const IndexItem& item : files_[number].entry->items) {
        const std::int64_t next = begin + item.time;
        const bool isBehindGap = next > end + SmallestGap;
        if (next > time) {
            if (!isBehindGap || time < end) break;
            return time_.end && next >= *time_.end ? std::nullopt : std::optional(item.offset);
        }
        if (item.isKey || isBehindGap) offset = item.offset;
        end = std::max(end, next + item.duration);
    }
    return offset;
}

/// Opens the first file of a day that isn't over at that time, or the one before it when nothing can be decoded without
/// that.
bool RecordPlayback::enterDay(const std::string& day, std::int64_t time) {
    loadDay(day);
    const std::size_t tidied = tidied_.size();
    std::size_t tried = 0;
    for (std::size_t i = 0; i < files_.size(); ++i) {
        if (files_[i].entry->endTime() <= time) continue;
        std::size_t first = i;
        while (first > tried && files_[first].needs(files_[first - 1], time)) --first;
        if (enterAt(first, time) || (first != i && enterAt(i, time))) return true;
        if (tidied_.size() > tidied)
            return enterDay(day, time);  // others may have come in the place of what is missing
        tried = i + 1;
    }
    return false;
}

int RecordPlayback::start(std::int64_t time) {
    file_ = nullptr;
    refused_.clear();
    isRefused_ = false;
    const auto& days = timeline_->days();
    for (auto day = days.lower_bound(TimeSpan{time}.firstDay()); day != days.end(); ++day) {
        if (!enterDay(*day, time)) continue;
        splice_.restart();
        return 0;
    }
    return std::exchange(isRefused_, false) ? Result::RecordOpenFailed : Result::RecordNoData;
}

/// Lets no search find files any more that a disk hasn't got, while it is there and says so. One that is missing is
/// seldom alone, so all of its index are looked for, once.
void RecordPlayback::forgetMissing(const TimelineFile& missing) {
    Disk& disk = *missing.disk;
    if (disk.presenceOf(missing.path()) != Disk::Presence::No || disk.state() != Disk::Usable) return;
    if (!tidied_.insert(missing.index).second) return;
    std::optional<std::set<std::string>> present;
    missing.index->eraseAll([&](const IndexEntry& entry) {
        if (!present) {  // only now, as a file is there before its index tells of it
            std::vector<quenor::FolderEntry> files;
            if (!disk.list(missing.day.folder(), files) || disk.state() != Disk::Usable) return false;
            present.emplace();
            for (const auto& file : files) present->insert(file.name);
        }
        // A share's list may be a minute old.
        const std::string& name = entry.head.fileName;
        return !present->contains(name) && disk.presenceOf(missing.day.file(name)) == Disk::Presence::No;
    });
}

/// False for a file that can't be opened: its disk may have gone, and playback goes on with the next one.
bool RecordPlayback::enter(std::size_t number, std::int64_t offset) {
    const TimelineFile& next = files_[number];
    auto file = next.disk->open(next.path(), FileUse::Play);
    if (file == nullptr) {
        if (next.disk->presenceOf(next.path()) != Disk::Presence::No || isTakenOut(*next.disk))
            isRefused_ |= refused_.insert(next.path()).second;
        forgetMissing(next);
        return false;
    }
    file_ = std::move(file);
    current_ = number;
    offset_ = lastOffset_ = offset;
    endOffset_ = entry().dataSize();
    // The last second that was asked for is played too.
    if (time_.isCutAt(entry().endTime())) {
        learnKey(number, [&](DiskFile& data, const IndexEntry& all) { return findKeyAfter(data, all, *time_.end); });
    }
    for (const IndexItem& item : entry().items) {
        if (time_.isCutAt(entry().head.beginTime + item.time)) endOffset_ = std::min(endOffset_, item.offset);
    }
    return true;
}

bool RecordPlayback::enterAt(std::size_t number, std::int64_t time) {
    const auto offset = offsetAt(number, time);
    if (!offset || !enter(number, *offset)) return false;
    startFrom(*offset);
    return true;
}

/// Enters a file where it holds something that the present one hasn't shown.
bool RecordPlayback::enterBehind(const TimelineFile& present, std::size_t number) {
    auto offset = files_[number].goesOn ? std::optional<std::int64_t>(0) : offsetAt(number, time_.begin);
    if (!offset) return false;
    if (const auto overlap = comparison_.findOverlap(present, files_[number])) offset = std::max(*offset, overlap->end);
    if (!enter(number, *offset)) return false;
    splice_.goOn();
    return true;
}

/// Whether a file that can't be entered has gone, and the day, which is loaded anew, tells of others in its place:
/// those of a backup disk come home while somebody plays them.
bool RecordPlayback::hasMoved(const TimelineFile& missing, const TimelineFile& present) {
    if (missing.disk->presenceOf(missing.path()) != Disk::Presence::No) return false;
    if (day_ == present.day.day) {
        returnTo(present);
    } else {
        loadDay(day_);
    }
    return std::none_of(files_.begin(), files_.end(), [&](const TimelineFile& file) { return file.isSameAs(missing); });
}

bool RecordPlayback::enterNext() {
    const TimelineFile present = files_[current_];
    int looks = 0;
    const auto enterFrom = [&](std::size_t first) {
        for (std::size_t i = first; i < files_.size();) {
            if (enterBehind(present, i)) return true;
            const TimelineFile failed = files_[i++];
            if (++looks > MostLooks || !hasMoved(failed, present)) continue;
            i = day_ == present.day.day ? current_ + 1 : 0;
            // What is played may be the copy, of which only a part had arrived.
            const std::int64_t known = present.entry->dataSize();
            if (i != 0 && entry().dataSize() > known && enter(current_, known)) return true;
        }
        return false;
    };
    if (enterFrom(current_ + 1)) return true;
    const auto& days = timeline_->days();
    for (auto day = days.upper_bound(day_); day != days.end(); ++day) {
        if (loadDay(*day) && enterFrom(0)) return true;
    }
    if (day_ != present.day.day) returnTo(present);
    return false;
}

bool RecordPlayback::enterPrevious() {
    const TimelineFile present = files_[current_];
    const auto enterBefore = [&](std::size_t last) {
        while (last-- > 0) {
            const auto overlap = comparison_.findOverlap(files_[last], present);
            if (!enter(last, overlap ? overlap->begin : files_[last].entry->dataSize())) continue;
            splice_.restart();
            return true;
        }
        return false;
    };
    if (enterBefore(current_)) return true;
    const auto& days = timeline_->days();
    for (auto day = days.lower_bound(day_); day != days.begin();) {
        if (loadDay(*--day) && enterBefore(files_.size())) return true;
    }
    if (day_ != present.day.day) returnTo(present);
    return false;
}

/// Whether the file that was read to its end has become longer, or another one has begun. Until then it is closed: the
/// camera's next recording goes on in it when nobody else has it open.
bool RecordPlayback::grow() {
    file_ = nullptr;
    lastOffset_ = offset_;
    const TimelineFile present = files_[current_];
    timeline_->load();
    returnTo(present);
    // What lies behind the end that was asked for makes it no longer, whatever time a damaged index gives the rest.
    if (entry().dataSize() > offset_ && enter(current_, offset_) && endOffset_ > offset_) return true;
    const bool hasGrown = entry().dataSize() > present.entry->dataSize();
    return !hasGrown && enterNext();
}

/// Also when its disk has just gone: in a moment the recording goes on on another one.
bool RecordPlayback::isStillRecorded() {
    const std::int64_t now = quenor::Clock::steady();
    if (timeline_->isGrowingSince(day_)) {
        lastGrowth_ = now;
        return true;
    }
    return lastGrowth_ && now - *lastGrowth_ < LongestMove && files_[current_].disk->state() == Disk::Failed;
}

int RecordPlayback::read(char* buffer, int length) {
    if (!isOpen_) return Result::RecordNotOpen;
    if (buffer == nullptr || length <= 0) return 0;
    while (!isRefused_ && offset_ >= endOffset_) {
        const int begun = DayIndex::countBegun();
        const bool isOver = time_.isCutAt(entry().endTime());
        // Behind the last file that was known, others may have begun since.
        const bool isNewest = !isOver && current_ + 1 == files_.size();
        // Asked before, too: a recording that ends meanwhile writes down its last second. Not where other days follow,
        // whose indexes would all be read for that.
        const auto& days = timeline_->days();
        const bool isLastDay = days.upper_bound(day_) == days.end();
        const bool wasRecorded = isNewest && isLastDay && isStillRecorded();
        if ((isNewest ? grow() : enterNext()) || isRefused_) continue;
        // Of a disk that was taken out, no day is known any more.
        isRefused_ =
            !isOver && !isLastDay && days.upper_bound(day_) == days.end() && isTakenOut(*files_[current_].disk);
        if (isRefused_) continue;
        if (!isOver && (wasRecorded || isStillRecorded())) return Result::NotReady;
        if (isOver || begun == DayIndex::countBegun()) return 0;
    }
    if (std::exchange(isRefused_, false)) return Result::RecordOpenFailed;  // what it goes on with comes next
    const std::int64_t begin = quenor::Clock::steady(), wanted = std::min<std::int64_t>(length, endOffset_ - offset_);
    const bool isThere = file_ != nullptr || enter(current_, offset_);
    const std::int64_t count = isThere ? readPackets(reinterpret_cast<std::uint8_t*>(buffer), wanted) : -1;
    const std::int64_t duration = (quenor::Clock::steady() - begin) / 1000;
    if (duration >= StorageParams::instance().recordReadTimeout) {
        RecordReadingLog.write("", "read file(" + withoutAccount(files_[current_].path()) + "), datalen(" +
                                       std::to_string(wanted) + "), timeout(" + std::to_string(duration) + " ms)");
    }
    if (count <= 0) {
        offset_ = endOffset_;  // what follows on other disks can still be played
        return Result::RecordIoError;
    }
    lastOffset_ = offset_;
    offset_ += count;
    return static_cast<int>(count);
}

/// Reads whole packets, as their times may have to change, or a part of one.
std::int64_t RecordPlayback::readPackets(std::uint8_t* buffer, std::int64_t length) {
    constexpr std::int64_t whole = PacketSize;
    const std::int64_t done = offset_ % whole;
    if (done == 0 && length >= whole) {
        const auto wanted = static_cast<std::size_t>(length - length % whole);
        const std::int64_t count = readAround(*file_, {buffer, wanted}, offset_, 0);
        if (count > 0) splice_.pass({buffer, static_cast<std::size_t>(count)});
        return count;
    }
    std::uint8_t packet[whole];
    const std::int64_t count = readAround(*file_, packet, offset_ - done, 0);
    if (count <= done) return std::min<std::int64_t>(count, 0);
    if (count == whole) splice_.pass(packet);
    const std::int64_t part = std::min(length, count - done);
    std::copy_n(packet + done, part, buffer);
    return part;
}

/// Goes to a place in the present file when nothing before it has been played. The file may begin amid the pictures
/// between two key pictures, and the one that held the first of these may have made room.
void RecordPlayback::startFrom(std::int64_t offset) { seek(offset != 0 ? offset : keyFrom(0).value_or(0)); }

void RecordPlayback::seek(std::int64_t offset) {
    offset_ = lastOffset_ = offset;
    splice_.seek();
}

}  // namespace vexcore
