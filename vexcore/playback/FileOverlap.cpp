#include "vexcore/playback/FileOverlap.h"

#include <algorithm>
#include <cstring>

#include "vexcore/media/PesHeader.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore {
namespace {

constexpr std::int64_t LargestPiece = 16 << 20, Packet = PacketSize;

/// Whether two packets were made of the same piece of a picture. Each file has times of its own.
bool isSame(const std::uint8_t* one, const std::uint8_t* other) {
    if (std::memcmp(one, other, PacketSize) == 0) return true;
    TransportPacket packet, twin;
    if (!TransportPacket::parse(one, packet) || !TransportPacket::parse(other, twin)) return false;
    PesHeader head, twinHead;
    if (packet.unitStart != twin.unitStart ||
        (packet.unitStart && !(PesHeader::parse(packet.payload, head) && PesHeader::parse(twin.payload, twinHead)))) {
        return false;
    }
    const Bytes picture = packet.payload.subspan(head.length), twinPicture = twin.payload.subspan(twinHead.length);
    // What key pictures tell of themselves stands beside them.
    const Bytes data = packet.privateData(), twinData = twin.privateData();
    return packet.pid == twin.pid &&
           std::equal(picture.begin(), picture.end(), twinPicture.begin(), twinPicture.end()) &&
           std::equal(data.begin(), data.end(), twinData.begin(), twinData.end());
}

std::vector<std::uint8_t> readPiece(DiskFile& file, std::int64_t begin, std::int64_t end) {
    std::vector<std::uint8_t> bytes(std::clamp<std::int64_t>(end - begin, 0, LargestPiece) / Packet * Packet);
    const std::int64_t count = file.read(bytes.data(), bytes.size(), begin);
    bytes.resize(std::max<std::int64_t>(count, 0) / Packet * Packet);
    return bytes;
}

/// Where the earlier file may hold the first picture of the later one: from the last item that had begun until then, to
/// the first one that began afterwards.
std::pair<std::int64_t, std::int64_t> placeOf(const IndexEntry& earlier, std::int64_t time) {
    std::int64_t begin = -1, end = earlier.dataSize();
    for (const IndexItem& item : earlier.items) {
        const std::int64_t itemTime = earlier.head.beginTime + item.time;
        if (itemTime < time || begin < 0) begin = item.offset;
        if (itemTime > time) {
            end = item.offset;
            break;
        }
    }
    return {begin, end};
}

}  // namespace

std::optional<FileOverlap> findOverlap(const TimelineFile& earlier, const TimelineFile& later) {
    const IndexEntry &one = *earlier.entry, &other = *later.entry;
    const std::int64_t time = one.head.beginTime + later.order - earlier.order;  // by the earlier one's clock
    if (!earlier.disk->hasIndexes() || time < one.head.beginTime || time > one.endTime() + SmallestGap)
        return std::nullopt;
    const auto file = earlier.disk->open(earlier.path(), FileUse::Read);
    if (file == nullptr) return std::nullopt;
    // Most files end because they are full, and needn't be compared.
    const bool isFull = file->length() < one.dataSize() + other.items.front().size;
    if (isFull && one.head.beginTime + one.items.back().time < time) return std::nullopt;
    const auto next = later.disk->open(later.path(), FileUse::Read);
    if (next == nullptr) return std::nullopt;

    const auto [begin, end] = placeOf(one, time);
    const std::vector<std::uint8_t> old = readPiece(*file, begin, one.dataSize());
    const std::vector<std::uint8_t> fresh = readPiece(*next, 0, std::min<std::int64_t>(other.dataSize(), old.size()));
    for (std::size_t at = 0; !fresh.empty() && at < old.size() && begin + static_cast<std::int64_t>(at) < end;
         at += PacketSize) {
        const std::size_t length = std::min(old.size() - at, fresh.size());
        std::size_t same = 0;
        while (same < length && isSame(&old[at + same], &fresh[same])) same += PacketSize;
        if (same < length) continue;
        const auto repeated = static_cast<std::int64_t>(length);
        const std::int64_t place = begin + static_cast<std::int64_t>(at);
        if (repeated == other.dataSize()) return FileOverlap{one.dataSize(), repeated};
        if (place + repeated == one.dataSize()) return FileOverlap{place, repeated};
    }
    return std::nullopt;
}

bool isRepeated(const TimelineFile& earlier, const TimelineFile& later) {
    if (later.endOrder() > earlier.endOrder()) return false;  // as nearly always
    const auto overlap = findOverlap(earlier, later);
    return overlap && overlap->end == later.entry->dataSize();
}

}  // namespace vexcore
