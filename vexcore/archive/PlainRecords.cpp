#include "vexcore/archive/PlainRecords.h"

#include <algorithm>
#include <map>

#include "platform/TimeUnits.h"
#include "vexcore/archive/RecordStream.h"
#include "vexcore/disks/DiskNote.h"
#include "vexcore/media/FrameInfoHead.h"
#include "vexcore/media/TransportReader.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t FullFile = 120 << 20;  // nearly what a file may hold; the next one began at once
constexpr std::int64_t TailSize = 4'000'000 / PacketSize * PacketSize, PieceSize = 1000 * PacketSize;

/// Tells the pictures of a recorded file from an offset on, with their times. It ends where the disk has said, since a
/// server may send more for ever.
class PictureScan {
public:
    PictureScan(DiskFile& file, const IndexEntry& entry, std::int64_t offset)
        : file_(file),
          size_(entry.dataSize()),
          begin_(entry.head.beginTime),
          first_(offset),
          offset_(offset),
          ahead_(entry.head.beginTime * Second) {}

    bool next(KeyPicture& picture, bool& isKey) {
        TransportFrame frame;
        while (!reader_.read(left_, frame)) {
            if (offset_ >= size_) return false;
            // One packet more, as a transfer that comes to its end leaves its connection to the next.
            const auto wanted = std::min<std::int64_t>(piece_.size(), size_ - offset_ + PacketSize);
            const std::int64_t count = file_.read(piece_.data(), wanted, offset_);
            hasFailed_ = count < 0;
            if (count <= 0) return false;
            offset_ += count;
            isStream_ = piece_[0] == SyncByte;
            left_ = Bytes(piece_).first(count);
        }
        FrameInfoHead head;
        const std::int64_t ticks = ticksToMicroseconds(static_cast<std::int64_t>(frame.time));
        // Within a day of the file's begin, as files don't last longer; whatever else stands there isn't a time.
        const bool hasTime = readFrameInfoHead(frame.privateData, head) &&
                             std::abs(head.getTime() / Second - begin_) < quenor::SecondsPerDay;
        if (hasTime) ahead_ = head.getTime() - ticks;
        isKey = frame.randomAccess && (frame.streamId & 0xF0) == 0xE0;
        picture = {first_ + static_cast<std::int64_t>(frame.begin), (ahead_ + ticks) / Second};
        return true;
    }
    bool hasFailed() const { return hasFailed_; }
    /// Whether what was read last are packets, maybe without the begin of a picture.
    bool isStream() const { return isStream_; }

private:
    DiskFile& file_;
    const std::int64_t size_;
    const std::int64_t begin_;  // when it was
    const std::int64_t first_;
    std::int64_t offset_;
    std::int64_t ahead_;  // what a clock shows more than the stream's own time
    bool hasFailed_ = false, isStream_ = false;
    std::vector<std::uint8_t> piece_ = std::vector<std::uint8_t>(PieceSize);
    Bytes left_;
    TransportReader reader_;
};

/// When the last picture of a file was taken, as far as it can be read now. Each length of a file is looked at once.
std::int64_t lastTime(Disk& disk, const std::string& path, IndexEntry& entry) {
    static std::mutex mutex;
    static auto& known = *new std::map<std::string, std::pair<std::int64_t, std::int64_t>>;
    {
        const std::lock_guard guard(mutex);
        const auto place = known.find(path);
        if (place != known.end() && place->second.first == entry.dataSize()) return place->second.second;
    }
    const auto file = disk.open(path, FileUse::Read);
    std::int64_t time = entry.head.beginTime;
    entry.isBroken = file == nullptr;
    if (file == nullptr) return time;
    // Nothing can be read before the first key picture, and some cameras send one in 10 seconds.
    for (std::int64_t tail = TailSize;; tail *= 4) {
        const std::int64_t offset = std::max<std::int64_t>(entry.dataSize() - tail, 0);
        PictureScan scan(*file, entry, offset);
        KeyPicture picture;
        bool isFound = false;
        for (bool isKey = false; scan.next(picture, isKey); isFound = true) time = std::max(time, picture.time);
        entry.isBroken = scan.hasFailed();
        if (scan.hasFailed()) return time;
        if (isFound || offset == 0 || !scan.isStream()) break;
    }
    const std::lock_guard guard(mutex);
    known[path] = {entry.dataSize(), time};
    return time;
}

/// Visits the key pictures of a file from an offset on, until a visit gives false. False when it can't be read.
bool forEachKey(DiskFile& file, const IndexEntry& entry, std::int64_t offset,
                const std::function<bool(const KeyPicture&)>& visit) {
    PictureScan scan(file, entry, offset);
    KeyPicture picture;
    for (bool isKey = false; scan.next(picture, isKey);) {
        if (isKey && !visit(picture)) return true;
    }
    return !scan.hasFailed();
}

}  // namespace

std::shared_ptr<const DayIndex::Entries> readPlainDay(Disk& disk, const RecordDay& day) {
    std::vector<quenor::FolderEntry> files;
    if (!disk.list(day.folder(), files)) return nullptr;
    const auto entries = std::make_shared<DayIndex::Entries>();
    for (const auto& file : files) {
        const auto name = file.isFolder ? std::nullopt : parseRecordFileName(file.name, day.source);
        const std::int64_t size = file.length / PacketSize * PacketSize;
        if (!name || size == 0) continue;
        IndexEntry entry;
        entry.head = headFromName(file.name, name->beginTime);
        entry.items.emplace_back();
        entry.items[0].size = size;
        entry.items[0].isKey = true;
        entries->push_back(std::move(entry));
    }
    std::stable_sort(entries->begin(), entries->end(),
                     [](const auto& a, const auto& b) { return a.head.beginTime < b.head.beginTime; });
    for (auto entry = entries->begin(); entry != entries->end(); ++entry) {
        const auto next = std::next(entry);
        const bool isFollowed = next != entries->end() && entry->dataSize() >= FullFile;
        const std::int64_t end =
            isFollowed ? next->head.beginTime : lastTime(disk, day.file(entry->head.fileName), *entry) + 1;
        entry->items[0].duration =
            static_cast<std::int32_t>(std::clamp<std::int64_t>(end - entry->head.beginTime, 0, quenor::SecondsPerDay));
    }
    // Of two that began in the same second, the one that ended first was recorded first. What came home from a backup
    // disk has the later name.
    std::stable_sort(entries->begin(), entries->end(), [](const auto& a, const auto& b) {
        return std::pair(a.head.beginTime, a.endTime()) < std::pair(b.head.beginTime, b.endTime());
    });
    return entries;
}

std::shared_ptr<const IndexEntry> readParts(Disk& disk, const RecordDay& day, const IndexEntry& whole, DiskFile& file,
                                            const std::function<bool()>& goesOn) {
    constexpr std::int64_t atOnce = 4 << 20;
    const auto locked = readNote(disk, day.lockMark());
    if (!locked) return nullptr;
    // Earlier programs left the mark empty, and then all of that day may be evidence.
    const bool isLocked = locked->empty() ? disk.presenceOf(day.lockMark()) == Disk::Presence::Yes
                                          : locked->find(whole.head.fileName + '\n') != std::string::npos;
    auto entry = std::make_shared<IndexEntry>(whole);
    auto& items = entry->items;
    items.clear();
    std::int64_t asked = 0;
    RecordStream stream(file, 0, whole.head.beginTime);
    const bool isRead = stream.read([&](std::int64_t offset, const RecordStretch& stretch) {
        const auto time = static_cast<std::int32_t>(stretch.time - whole.head.beginTime);
        if (items.empty() || stretch.isKey || time != items.back().time) {
            IndexItem& next = items.emplace_back();
            next.time = time;
            next.offset = offset;
            next.isKey = stretch.isKey;
            next.isLocked = isLocked;
        }
        items.back().size += stretch.size;
        items.back().duration = std::max(items.back().duration, stretch.seconds);
        if (offset - asked < atOnce) return true;
        asked = offset;
        return goesOn();
    });
    entry->head.stream = stream.attributes();
    return isRead && !items.empty() ? entry : nullptr;
}

KeyPicture findKeyAt(DiskFile& file, const IndexEntry& entry, std::int64_t time) {
    KeyPicture last{0, entry.head.beginTime};
    // First by halves, as the file may be far away, then picture by picture.
    for (std::int64_t end = entry.dataSize(); end - last.offset > TailSize;) {
        const std::int64_t middle = (last.offset + end) / 2 / PacketSize * PacketSize;
        KeyPicture next{end, INT64_MAX};
        forEachKey(file, entry, middle, [&](const KeyPicture& key) {
            next = key;
            return false;
        });
        if (next.time <= time) {
            last = next;
        } else {
            end = middle;
        }
    }
    forEachKey(file, entry, last.offset, [&](const KeyPicture& key) {
        if (key.time <= time) last = key;
        return key.time <= time;
    });
    return last;
}

KeyPicture findKeyAfter(DiskFile& file, const IndexEntry& entry, std::int64_t time) {
    KeyPicture next = findKeyAt(file, entry, time);
    forEachKey(file, entry, next.offset, [&](const KeyPicture& key) {
        next = key;
        return key.time <= time;
    });
    return next;
}

KeyPicture findNextKey(DiskFile& file, const IndexEntry& entry, std::int64_t offset) {
    KeyPicture next{0, entry.head.beginTime};
    forEachKey(file, entry, offset / PacketSize * PacketSize, [&](const KeyPicture& key) {
        next = key;
        return key.offset <= offset;
    });
    return next;
}

KeyPicture findPreviousKey(DiskFile& file, const IndexEntry& entry, std::int64_t offset) {
    KeyPicture last{0, entry.head.beginTime};
    bool isReadable = true;
    for (std::int64_t begin = offset / PacketSize * PacketSize; isReadable && begin > 0 && last.offset == 0;) {
        begin = std::max<std::int64_t>(begin - TailSize, 0);
        isReadable = forEachKey(file, entry, begin, [&](const KeyPicture& key) {
            if (key.offset < offset) last = key;
            return key.offset < offset;
        });
    }
    return last;
}

std::shared_ptr<const IndexEntry> withKey(const IndexEntry& entry, const KeyPicture& key) {
    auto divided = std::make_shared<IndexEntry>(entry);
    if (key.offset >= entry.dataSize()) return divided;  // the file has grown meanwhile
    const auto next = std::find_if(divided->items.begin(), divided->items.end(),
                                   [&](const IndexItem& item) { return item.offset >= key.offset; });
    if (next == divided->items.begin() || (next != divided->items.end() && next->offset == key.offset)) return divided;
    IndexItem& item = *std::prev(next);
    const auto time = static_cast<std::int32_t>(
        std::clamp<std::int64_t>(key.time - entry.head.beginTime, item.time, item.time + item.duration));
    IndexItem rest = item;
    rest.offset = key.offset;
    rest.size = item.offset + item.size - key.offset;
    rest.duration = item.time + item.duration - time;
    rest.time = time;
    item.size -= rest.size;
    item.duration -= rest.duration;
    divided->items.insert(next, rest);
    return divided;
}

}  // namespace vexcore
