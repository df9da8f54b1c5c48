#include "vexcore/archive/RecordStream.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "platform/TimeUnits.h"
#include "vexcore/disks/BadSectors.h"
#include "vexcore/disks/Disk.h"
#include "vexcore/media/FrameInfoHead.h"
#include "vexcore/media/StreamTypes.h"
#include "vexcore/media/TransportReader.h"

namespace vexcore {
namespace {

constexpr std::size_t PieceSize = 5000 * PacketSize;
constexpr std::size_t LongestDamage = 32 * PacketSize;  // a block of a disk and more
constexpr std::int64_t TicksPerSecond = 90'000;
constexpr std::int64_t LongestFile = quenor::MicrosecondsPerDay;

/// The packets that the bytes begin with.
Bytes packetsOf(Bytes bytes) {
    std::size_t length = 0;
    while (length + PacketSize <= bytes.size() && bytes[length] == SyncByte) length += PacketSize;  // zeros end it
    return bytes.first(length);
}

/// Those packets and what follows a few damaged ones. Longer holes are what a power cut left.
Bytes recordedOf(Bytes bytes) {
    std::size_t length = 0;
    for (std::size_t at = 0; at + PacketSize <= bytes.size() && at - length <= LongestDamage; at += PacketSize) {
        if (bytes[at] == SyncByte) length = at + PacketSize;
    }
    return bytes.first(length);
}

/// Tells the time of each picture in microseconds since the stream's begin, whose time in seconds is known. Between key
/// pictures, which have a clock's time, the stream's own ticks count.
class StreamClock {
public:
    explicit StreamClock(std::int64_t begin) : begin_(begin * quenor::Second) {}

    std::int64_t tell(const TransportFrame& frame, const std::optional<FrameInfoHead>& head) {
        const auto ticks = static_cast<std::int64_t>(frame.time);
        const std::int64_t passed = ticks_ < 0 ? 0 : ticks - ticks_;
        const std::int64_t next = passed > 0 && passed < 60 * TicksPerSecond ? time_ + passed * 100 / 9 : time_;
        if (head && head->getTime() > 0) {
            // A gap before the first one takes no time in the stream, but its clock knows of it.
            const std::int64_t shown = head->getTime() - begin_;
            if (first_ == 0) first_ = shown > next && shown < LongestFile ? begin_ : head->getTime() - next;
            time_ = std::max(head->getTime() - first_, time_);
        } else {
            time_ = next;
        }
        ticks_ = ticks;
        return time_;
    }

private:
    const std::int64_t begin_;
    std::int64_t first_ = 0;   // the clock's time at the begin; 0 before the first key picture
    std::int64_t ticks_ = -1;  // of the picture before; -1 when there is none
    std::int64_t time_ = 0;
};

/// Lets a reader know the streams. Only key pictures have tables; a file may begin with others, and holds nothing else
/// when its disk failed soon. Tells how much of the file the reader has seen then, -1 when the file can't be read.
std::int64_t learnStreams(DiskFile& file, std::int64_t begin, TransportReader& reader) {
    std::vector<std::uint8_t> piece(PieceSize);
    std::int64_t place = begin;
    TransportFrame frame;
    for (bool goesOn = true; goesOn;) {
        const std::int64_t count = readAround(file, piece, place, 0);
        if (count < 0) return -1;
        Bytes packets = recordedOf(Bytes(piece).first(count));
        place += static_cast<std::int64_t>(packets.size());
        goesOn = !packets.empty() && !reader.read(packets, frame);
        place -= static_cast<std::int64_t>(packets.size());  // what it has left
    }
    reader.restart();
    if (!reader.knowsProgram()) reader.takeUnnamed();
    return place - begin;
}

}  // namespace

std::int64_t RecordStream::endOfPackets(DiskFile& file, std::int64_t begin, std::int64_t end) {
    std::vector<std::uint8_t> piece(PieceSize);
    while (begin < end) {
        const std::int64_t wanted = std::min<std::int64_t>(piece.size(), end - begin);
        const std::int64_t count = readAround(file, std::span(piece).first(wanted), begin, 0);
        if (count < 0) return -1;
        const auto length = static_cast<std::int64_t>(packetsOf(Bytes(piece).first(count)).size());
        begin += length;
        if (length < wanted) break;
    }
    return begin;
}

bool RecordStream::read(const std::function<bool(std::int64_t, const RecordStretch&)>& receiver) {
    TransportReader reader;
    const std::int64_t seen = learnStreams(file_, begin_, reader);
    if (seen < 0) return false;
    StreamClock clock(time_);
    RecordStretch last;  // its length shows when the next one begins
    last.isVideo = false;
    last.time = time_;
    std::int64_t lastBegin = begin_;
    const auto give = [&](std::int64_t next) {
        last.size = next - lastBegin;
        return last.size == 0 || receiver(lastBegin, last);
    };

    std::vector<std::uint8_t> piece(PieceSize);
    end_ = begin_;
    for (bool goesOn = true; goesOn;) {
        const std::int64_t count = readAround(file_, piece, end_, 0);
        if (count < 0) return false;
        Bytes packets = recordedOf(Bytes(piece).first(count));
        end_ += static_cast<std::int64_t>(packets.size());
        goesOn = !packets.empty();
        TransportFrame frame;
        while (reader.read(packets, frame)) {
            FrameInfoHead head;
            const bool hasHead = readFrameInfoHead(frame.privateData, head);
            RecordStretch next;
            next.isVideo = (frame.streamId & 0xF0) == 0xE0;
            next.isKey = next.isVideo && frame.randomAccess;
            next.time = last.time;
            if (next.isVideo) {
                next.time = time_ + clock.tell(frame, hasHead ? std::optional(head) : std::nullopt) / quenor::Second;
                last.seconds = static_cast<int>(std::clamp<std::int64_t>(next.time - last.time, 0, 3));
            }
            if (next.isKey && hasHead && reader.knowsProgram() && attributes_.width == 0) {
                attributes_ = {head.imageWidth, head.imageHeight, findEncoderType(frame.streamType)};
            }
            const auto begin = begin_ - seen + static_cast<std::int64_t>(frame.begin);
            if (!give(begin)) return false;
            last = next;
            lastBegin = begin;
        }
    }
    last.seconds = std::max(last.seconds, 1);  // how long the last picture was shown, nobody knows
    return give(end_);
}

}  // namespace vexcore
