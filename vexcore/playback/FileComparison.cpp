#include "vexcore/playback/FileComparison.h"

#include <algorithm>
#include <functional>
#include <string_view>

#include "vexcore/archive/PlainRecords.h"
#include "vexcore/media/PesHeader.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore {
namespace {

constexpr std::int64_t LargestPiece = 16 << 20, Packet = PacketSize;
constexpr std::int64_t Sample = 1400 * Packet;  // more than most key pictures

std::size_t hashOf(Bytes bytes) {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

/// The same for packets that were made of the same piece of a picture. Each file has times of its own.
std::size_t identify(const std::uint8_t* bytes) {
    TransportPacket packet;
    PesHeader head;
    if (!TransportPacket::parse(bytes, packet) || (packet.unitStart && !PesHeader::parse(packet.payload, head)))
        return hashOf({bytes, PacketSize});
    // What key pictures tell of themselves stands beside them.
    const std::size_t picture = hashOf(packet.payload.subspan(head.length)), data = hashOf(packet.privateData());
    return picture * 31 + data * 17 + packet.pid * 2 + (packet.unitStart ? 1 : 0);
}

using Packets = std::vector<std::size_t>;  // what identifies each

/// For each packet, how many from there on are those that `sample` begins with.
Packets countSame(const Packets& sample, const Packets& packets) {
    Packets all = sample;
    all.insert(all.end(), packets.begin(), packets.end());
    std::vector<std::size_t> same(all.size());
    // From `first` to `end` they are known to be those at the begin, so what is known of these holds there, too.
    for (std::size_t i = 1, first = 0, end = 0; i < all.size(); ++i) {
        if (i < end) same[i] = std::min(end - i, same[i - first]);
        while (i + same[i] < all.size() && all[same[i]] == all[i + same[i]]) ++same[i];
        if (i + same[i] <= end) continue;
        first = i;
        end = i + same[i];
    }
    same.erase(same.begin(), same.begin() + static_cast<std::ptrdiff_t>(sample.size()));
    return same;
}

/// Where a file counts as a whole, its key pictures have to tell what lies around a time.
std::shared_ptr<const IndexEntry> divideAt(std::int64_t time, const IndexEntry& whole, DiskFile& file) {
    return withKey(*withKey(whole, findKeyAt(file, whole, time - 1)), findKeyAfter(file, whole, time));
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

std::optional<FileOverlap> FileComparison::findOverlap(const TimelineFile& earlier, const TimelineFile& later) {
    const IndexEntry &one = *earlier.entry, &other = *later.entry;
    const std::int64_t time = one.head.beginTime + later.order - earlier.order;  // by the earlier one's clock
    if (time < one.head.beginTime || time > one.endTime() + SmallestGap) return std::nullopt;
    const std::string files = earlier.path() + '\n' + later.path() + '\n' + std::to_string(other.dataSize());
    if (const auto known = known_.find(files); known != known_.end()) {
        const auto& [size, overlap] = known->second;
        if (overlap && overlap->end == other.dataSize()) return FileOverlap{one.dataSize(), other.dataSize()};
        if (size == one.dataSize()) return overlap;
    }
    const auto file = earlier.disk->open(earlier.path(), FileUse::Read);
    if (file == nullptr) return std::nullopt;
    // Most files end because they are full, and needn't be compared. What the last write left there may be a part of
    // its own or the end of one.
    const bool isFull = file->length() < one.dataSize() + other.items.front().size;
    if (isFull && one.lastTime() < time && one.endTime() <= time) return std::nullopt;
    const auto next = later.disk->open(later.path(), FileUse::Read);
    if (next == nullptr) return std::nullopt;
    const auto parts = earlier.disk->hasIndexes() ? earlier.entry : divideAt(time, one, *file);
    const auto overlap = compare(*file, one.dataSize(), placeOf(*parts, time), *next, other.dataSize());
    known_[files] = {one.dataSize(), overlap};
    return overlap;
}

/// Looks where the next file's begin lies in one, and whether both are still alike where the first of them ends: then
/// what lies in between is the same, too.
std::optional<FileOverlap> FileComparison::compare(DiskFile& file, std::int64_t size, const Range& place,
                                                   DiskFile& next, std::int64_t nextSize) {
    const Packets begin = readPackets(next, 0, std::min(nextSize, Sample));
    const Packets around = readPackets(file, place.first, std::min(size, place.second + Sample));
    std::int64_t at = place.first;
    for (const std::size_t count : countSame(begin, around)) {
        if (at >= place.second || left_ <= 0) break;
        const std::int64_t length = std::min(size - at, nextSize), sampled = std::min(length, Sample);
        const bool beginsAlike = static_cast<std::int64_t>(std::min(count, begin.size())) * Packet >= sampled;
        if (beginsAlike && (length == sampled || endsAlike(file, at + length, next, length)))
            return FileOverlap{length == nextSize ? size : at, length};
        at += Packet;
    }
    return std::nullopt;
}

bool FileComparison::endsAlike(DiskFile& file, std::int64_t end, DiskFile& next, std::int64_t nextEnd) {
    const Packets last = readPackets(file, end - Sample, end);
    return !last.empty() && last == readPackets(next, nextEnd - Sample, nextEnd);
}

Packets FileComparison::readPackets(DiskFile& file, std::int64_t begin, std::int64_t end) {
    std::vector<std::uint8_t> bytes(left_ <= 0 ? 0 : std::clamp<std::int64_t>(end - begin, 0, LargestPiece));
    const std::int64_t count = file.read(bytes.data(), bytes.size(), begin);
    left_ -= std::ssize(bytes);
    Packets packets;
    for (std::int64_t at = 0; at + Packet <= count; at += Packet) packets.push_back(identify(&bytes[at]));
    return packets;
}

bool FileComparison::isRepeated(const TimelineFile& earlier, const TimelineFile& later) {
    if (later.endOrder() > earlier.endOrder()) return false;  // as nearly always
    const auto overlap = findOverlap(earlier, later);
    return overlap && overlap->end == later.entry->dataSize();
}

}  // namespace vexcore
