#include "vexcore/archive/IndexCodec.h"

#include <algorithm>
#include <optional>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/archive/RecordNames.h"
#include "vexcore/media/Crc32Mpeg2.h"

namespace vexcore {
namespace {

constexpr std::uint8_t LongItem = 0xF0, Check = 0xF1, Fill = 0xFF;
constexpr std::uint8_t KeyBit = 0x04;
constexpr std::size_t LongestHead = 256;
constexpr std::size_t HeadLength = 21;  // from the comma on
constexpr std::int64_t LatestTime = UINT32_MAX;

constexpr std::string_view Start("\0\0\0\1", 4), End("\0\0\0\2", 4);

/// How items look, by the version in the head.
struct Layout {
    std::size_t shortItem;
    bool hasAlarms;
    bool hasChecks;
};
constexpr Layout layouts[] = {{3, false, false}, {4, false, false}, {4, false, true}, {4, true, true}};

const Layout& layoutOf(int version) { return layouts[version <= 3 ? version : 2]; }

std::string_view textOf(Bytes bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }
Bytes bytesOf(std::string_view text) { return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}; }

/// Its top byte is never that of fill, so that the end of an index can be found.
std::uint32_t checksum(Bytes bytes) {
    const std::uint32_t value = Crc32Mpeg2::compute(bytes.data(), bytes.size());
    return value >> 24 == Fill ? (value & 0xFFFFFF) | 0xEE000000 : value;
}

std::optional<IndexHead> parseHead(Bytes frame) {
    const std::string payload = indexFramePayload(frame);
    if (payload.size() < HeadLength || payload[payload.size() - HeadLength] != ',') return std::nullopt;
    const Bytes fields = bytesOf(payload).last(HeadLength);
    IndexHead head;
    head.fileName = payload.substr(0, payload.size() - HeadLength);
    head.timeZone = fields[1] >> 4;
    head.daylightSaving = fields[1] & 15;
    head.beginTime = static_cast<std::int64_t>(readNumber(fields, 2, 8));
    head.stream.width = static_cast<int>(readNumber(fields, 10, 2));
    head.stream.height = static_cast<int>(readNumber(fields, 12, 2));
    head.stream.encoderType = fields[14];
    head.version = fields[15];
    const bool isTime = head.beginTime >= 0 && head.beginTime <= LatestTime;
    if (!isTime || head.fileName.empty() || !isNamePart(head.fileName)) return std::nullopt;
    return head;
}

/// Reads the items of one entry.
class ItemWalk {
public:
    ItemWalk(Bytes index, IndexEntry& entry) : index_(index), entry_(entry), layout_(layoutOf(entry.head.version)) {}

    void run() {
        takeHeadCheck();
        entry_.itemsBegin = entry_.openBlock = place_;
        const std::size_t next = std::min(textOf(index_).find(Start, place_), index_.size());
        entry_.items.reserve((next - place_) / layout_.shortItem);
        while (!isAtEnd() && takeNext()) {
        }
        entry_.end = place_;
        if (!layout_.hasChecks) entry_.openBlock = place_;
    }

private:
    std::size_t left() const { return index_.size() - place_; }

    /// An item can look like the start of a frame, but then no frame follows.
    bool isAtEnd() const {
        return left() < layout_.shortItem || index_[place_] == Fill ||
               (index_[place_] == Start[0] && indexFrameLength(index_.subspan(place_)) > 0);
    }

    void takeHeadCheck() {
        place_ = entry_.end;
        if (!layout_.hasChecks || left() < IndexCheckLength || index_[place_] != Check) return;
        entry_.isBroken = !fits(entry_.begin, entry_.end);
        place_ += IndexCheckLength;
        if (!entry_.isBroken) entry_.sureEnd = place_;
    }

    /// False when it can't be read: the rest of the entry is lost.
    bool takeNext() {
        if (layout_.hasChecks && index_[place_] == Check) return takeCheck();
        if (takeItem()) return true;
        entry_.isBroken = true;
        return false;
    }

    bool takeCheck() {
        if (left() < IndexCheckLength) return false;
        if (!fits(entry_.openBlock, place_)) entry_.isBroken = true;
        entry_.checks.push_back(place_);
        place_ += IndexCheckLength;
        entry_.openBlock = place_;
        if (!entry_.isBroken) entry_.sureEnd = place_;
        return true;
    }

    bool takeItem() {
        const bool isLong = index_[place_] == LongItem;
        const std::size_t flags = isLong ? place_ + 4 : place_;
        std::size_t length = layout_.shortItem + (isLong ? 4 : 0);
        if (left() < length) return false;
        IndexItem item;
        const int packets = static_cast<int>(readNumber(index_, flags + layout_.shortItem - 2, 2));
        if (layout_.hasAlarms) {
            const std::uint8_t types = index_[flags + 1];
            const std::size_t blocks = 4 * AlarmMarks::blockCount(types);
            if (left() < length + blocks || !item.alarms.parse(types, index_.data() + place_ + length)) return false;
            length += blocks;
        }
        item.time =
            isLong ? static_cast<std::int32_t>(readNumber(index_, place_ + 1, 3)) : time_ + (index_[flags] >> 4);
        item.duration = index_[flags] & 3;
        item.isKey = (index_[flags] & KeyBit) != 0;
        item.isLocked = (index_[flags] & IndexLockBit) != 0;
        item.offset = entry_.dataSize();
        item.size = packets * PacketSize;
        item.place = flags;
        entry_.items.push_back(item);
        time_ = item.time;
        place_ += length;
        return true;
    }

    /// Locks change bytes that a checksum covers, and not every recorder renews it. So one holds too that was taken
    /// before anything of the block was locked, or before it was unlocked.
    bool fits(std::size_t begin, std::size_t end) const {
        if (readNumber(index_, end + 2, 2) != end - begin) return false;
        const auto expected = static_cast<std::uint32_t>(readNumber(index_, end + 4, 4));
        if (checksum(index_.subspan(begin, end - begin)) == expected) return true;
        std::vector<std::uint8_t> covered(index_.begin() + begin, index_.begin() + end);
        for (const bool locked : {false, true}) {
            for (auto item = entry_.items.rbegin(); item != entry_.items.rend() && item->place >= begin; ++item) {
                std::uint8_t& flags = covered[item->place - begin];
                flags = locked ? flags | IndexLockBit : flags & ~IndexLockBit;
            }
            if (checksum(covered) == expected) return true;
        }
        return false;
    }

    const Bytes index_;
    IndexEntry& entry_;
    const Layout& layout_;
    std::size_t place_ = 0;
    std::int32_t time_ = 0;
};

}  // namespace

void appendNumber(std::string& text, std::uint64_t number, int bytes) {
    for (int i = 0; i < bytes; ++i) text += static_cast<char>(number >> 8 * i);
}

std::uint64_t readNumber(Bytes bytes, std::size_t place, int length) {
    std::uint64_t value = 0;
    for (int i = length - 1; i >= 0; --i) value = value << 8 | bytes[place + i];
    return value;
}

IndexHead headFromName(const std::string& fileName, std::int64_t beginTime) {
    IndexHead head{.fileName = fileName, .beginTime = beginTime};
    const std::int64_t later = beginTime * quenor::Second - quenor::Clock::localWall();
    head.daylightSaving = quenor::Clock::isSummerTime(later) ? 1 : 0;
    return head;
}

bool IndexEntry::isLocked() const {
    return std::any_of(items.begin(), items.end(), [](const IndexItem& item) { return item.isLocked; });
}

std::vector<IndexEntry> parseIndex(Bytes index, std::pmr::memory_resource* memory) {
    std::vector<IndexEntry> entries;
    std::size_t place = 0;
    while ((place = textOf(index).find(Start, place)) != std::string_view::npos) {
        const std::size_t length = indexFrameLength(index.subspan(place));
        const auto head = length == 0 ? std::nullopt : parseHead(index.subspan(place, length));
        if (!head) {
            ++place;
            continue;
        }
        IndexEntry entry{.head = *head, .items = std::pmr::vector<IndexItem>(memory), .checks = {}};
        entry.begin = place;
        entry.end = place + length;
        ItemWalk(index, entry).run();
        place = entry.end;
        entries.push_back(std::move(entry));
    }
    return entries;
}

std::size_t endOfIndex(Bytes index) {
    const auto last = std::find_if(index.rbegin(), index.rend(), [](std::uint8_t byte) { return byte != Fill; });
    return index.rend() - last;
}

std::string encodeIndexHead(const IndexHead& head) {
    std::string payload = head.fileName + ',';
    appendNumber(payload, (head.timeZone & 15) << 4 | (head.daylightSaving & 15), 1);
    appendNumber(payload, static_cast<std::uint64_t>(head.beginTime), 8);
    appendNumber(payload, head.stream.width, 2);
    appendNumber(payload, head.stream.height, 2);
    appendNumber(payload, head.stream.encoderType, 1);
    appendNumber(payload, head.version, 1);
    appendNumber(payload, 0, 5);
    const std::string frame = encodeIndexFrame(payload);
    return frame.size() > LongestHead ? "" : frame + encodeIndexCheck(bytesOf(frame));
}

std::string encodeIndexItem(const IndexItem& item, std::int32_t distance, bool isLong) {
    std::string bytes;
    if (isLong) {
        appendNumber(bytes, LongItem, 1);
        appendNumber(bytes, item.time, 3);
    }
    std::uint8_t flags = (isLong ? 14 : distance) << 4 | std::clamp(item.duration, 0, 3);
    if (item.isKey) flags |= KeyBit;
    if (item.isLocked) flags |= IndexLockBit;
    appendNumber(bytes, flags, 1);
    appendNumber(bytes, item.alarms.typeByte(), 1);
    appendNumber(bytes, item.size / PacketSize, 2);
    return bytes + item.alarms.blocks();
}

std::string encodeIndexCheck(Bytes covered) {
    std::string bytes;
    appendNumber(bytes, Check, 1);
    appendNumber(bytes, 0xE0, 1);
    appendNumber(bytes, covered.size(), 2);
    appendNumber(bytes, checksum(covered), 4);
    return bytes;
}

std::string encodeIndexFrame(std::string_view payload) {
    std::string frame(Start);
    for (std::size_t i = 0; i < payload.size(); ++i) {
        const bool isMark = payload.substr(i).size() > 3 && payload.substr(i, 3) == Start.substr(0, 3) &&
                            payload[i + 3] >= 1 && payload[i + 3] <= 3;
        if (!isMark) {
            frame += payload[i];
            continue;
        }
        frame.append(3, '\0').append(1, '\3').append(1, payload[i + 3]);
        i += 3;
    }
    return frame.append(End);
}

std::size_t indexFrameLength(Bytes bytes) {
    if (!textOf(bytes).starts_with(Start)) return 0;
    const std::string_view text = textOf(bytes).substr(0, 2 * LongestHead);
    const std::size_t end = text.find(End, Start.size());
    return end == std::string_view::npos || text.find(Start, Start.size()) < end ? 0 : end + End.size();
}

std::string indexFramePayload(Bytes frame) {
    std::string payload;
    int zeros = 0;
    for (const char c : textOf(frame).substr(4, frame.size() - 8)) {
        if (c == '\3' && zeros >= 3) {
            zeros = 0;
            continue;
        }
        zeros = c == '\0' ? zeros + 1 : 0;
        payload += c;
    }
    return payload;
}

}  // namespace vexcore
