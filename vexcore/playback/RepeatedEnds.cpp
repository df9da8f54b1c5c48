#include "vexcore/playback/RepeatedEnds.h"

#include <algorithm>
#include <map>
#include <optional>

#include "vexcore/media/FrameInfoHead.h"
#include "vexcore/media/TransportReader.h"

namespace vexcore {
namespace {

constexpr std::int64_t LargestPicture = 8 << 20;

/// What a recording says of the key picture that begins at a place.
std::optional<FrameInfoHead> keyAt(const TimelineFile& recording, std::int64_t offset) {
    const auto file = recording.disk->open(recording.path(), FileUse::Read);
    std::vector<std::uint8_t> piece(1000 * PacketSize);
    TransportReader reader;
    for (std::int64_t place = offset; file != nullptr && place < offset + LargestPicture;) {
        const std::int64_t count = file->read(piece.data(), piece.size(), place);
        if (count <= 0) break;
        place += count;
        Bytes packets = Bytes(piece).first(count);
        TransportFrame frame;
        FrameInfoHead head;
        while (reader.read(packets, frame)) {
            if (frame.randomAccess && readFrameInfoHead(frame.privateData, head)) return head;
        }
    }
    return std::nullopt;
}

bool isRepeated(const TimelineFile& ending, const TimelineFile& beginning) {
    const IndexItem &last = ending.entry->items.back(), &first = beginning.entry->items.front();
    // Most files needn't be opened.
    if (!last.isKey || !first.isKey || last.size != first.size) return false;
    const auto one = keyAt(ending, last.offset), other = keyAt(beginning, first.offset);
    return one && other && one->timeStamp == other->timeStamp && one->sequenceId == other->sequenceId;
}

}  // namespace

void leaveOutRepeatedEnds(std::vector<TimelineFile>& files) {
    std::multimap<std::int64_t, std::size_t> begins;
    for (std::size_t i = 0; i < files.size(); ++i) begins.emplace(files[i].entry->head.beginTime, i);
    for (std::size_t i = 0; i < files.size(); ++i) {
        const IndexEntry& entry = *files[i].entry;
        const auto [from, to] = begins.equal_range(entry.head.beginTime + entry.items.back().time);
        const bool isInBoth = std::any_of(from, to, [&](const auto& begin) {
            const std::size_t other = begin.second;
            // Of two that hold nothing else, one stays.
            const bool stays = other > i || files[other].entry->items.size() > 1;
            return other != i && stays && isRepeated(files[i], files[other]);
        });
        if (!isInBoth) continue;
        const auto shorter = std::make_shared<IndexEntry>(entry);
        shorter->items.pop_back();
        files[i].entry = shorter;
    }
    std::erase_if(files, [](const TimelineFile& file) { return file.entry->items.empty(); });
}

}  // namespace vexcore
