#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>
#include <vector>

#include "vexcore/archive/AlarmMarks.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore {

// The index of a camera's day: for each recorded file an entry, one behind the other, and 0xFF in all that holds none.
// An entry is a head in a frame, its checksum, then blocks of items, each block closed by a checksum. An item says what
// one stretch of the recording holds, mostly a second. Indexes of pictures have the same frames and escapes.

constexpr std::uint8_t IndexLockBit = 0x08;  // of the byte at an item's place
constexpr std::uint8_t IndexDamage = 0xF1;   // stands for what can't be read: a checksum that fits nothing

/// What all pictures of a file have in common.
struct StreamAttributes {
    int width = 0, height = 0;
    int encoderType = 255;
    bool operator==(const StreamAttributes&) const = default;
};

/// What the head of an entry tells of its file.
struct IndexHead {
    std::string fileName;
    std::int64_t beginTime = 0;
    int timeZone = 0;
    int daylightSaving = 0;
    StreamAttributes stream = {};
    int version = 3;
    bool operator==(const IndexHead&) const = default;
};

/// What a file's name tells of it, where no index does. Whether it was summer, the recorder's own clock has to know.
IndexHead headFromName(const std::string& fileName, std::int64_t beginTime);

struct IndexItem {
    std::int32_t time = 0;      // seconds after the file's begin
    std::int32_t duration = 0;  // 0 to 3 seconds
    std::int64_t offset = 0;    // where its packets begin in the file
    std::int64_t size = 0;      // bytes, whole packets
    bool isKey = false;         // begins with a key picture
    bool isLocked = false;
    AlarmMarks alarms;
    std::size_t place = 0;  // in the index, of the byte that holds the lock
    bool operator==(const IndexItem&) const = default;
};

struct IndexEntry {
    IndexHead head;
    std::pmr::vector<IndexItem> items;
    // Places in the index: of the entry, of its first item, behind its last item or checksum, and where the block
    // begins that no checksum closes yet.
    std::size_t begin = 0, itemsBegin = 0, end = 0, openBlock = 0;
    std::size_t sureEnd = 0;          // behind the last checksum before which all of them fit
    std::vector<std::size_t> checks;  // places of the checksums that close blocks
    bool isBroken = false;            // something doesn't fit its checksum or can't be read

    std::int64_t dataSize() const { return items.empty() ? 0 : items.back().offset + items.back().size; }
    std::int64_t endTime() const {
        return items.empty() ? head.beginTime : head.beginTime + items.back().time + items.back().duration;
    }
    /// When its last part began. By that one sees which recording is newer, as lengths are rounded.
    std::int64_t lastTime() const { return head.beginTime + (items.empty() ? 0 : items.back().time); }
    bool isLocked() const;
    bool isClosed() const { return openBlock == end; }
    bool operator==(const IndexEntry&) const = default;
};

/// All entries in their order, with their items in that memory. What can't be read is passed over up to the next entry.
std::vector<IndexEntry> parseIndex(Bytes index, std::pmr::memory_resource* memory = std::pmr::get_default_resource());
/// Behind the last byte that isn't fill: new entries begin there.
std::size_t endOfIndex(Bytes index);

/// The head in its frame, with its checksum. Empty when the name is too long for a reader.
std::string encodeIndexHead(const IndexHead& head);

/// An item as it stands behind one that is that many seconds older. A long form tells the time since the file's begin:
/// it is needed from 15 seconds on, and for the first item after an index was opened again.
std::string encodeIndexItem(const IndexItem& item, std::int32_t distance, bool isLong);
constexpr std::int64_t MostBytesOfItem = 65'279 * PacketSize;  // more would look like fill
constexpr std::size_t MostBytesOfBlock = 65'000;

/// What closes a block or a head: how long it is and its checksum.
std::string encodeIndexCheck(Bytes covered);
constexpr std::size_t IndexCheckLength = 8;

// Numbers, the lowest byte first.

void appendNumber(std::string& text, std::uint64_t number, int bytes);
std::uint64_t readNumber(Bytes bytes, std::size_t place, int length);

// Frames: "00 00 00 01", the payload, "00 00 00 02", with neither of them in the payload.

std::string encodeIndexFrame(std::string_view payload);
constexpr std::size_t IndexMarkLength = 4;
/// The length of the frame that the bytes begin with, 0 when they don't.
std::size_t indexFrameLength(Bytes bytes);
std::string indexFramePayload(Bytes frame);

}  // namespace vexcore
