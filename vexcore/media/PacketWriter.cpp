#include "vexcore/media/PacketWriter.h"

#include <algorithm>

#include "vexcore/media/PesHeader.h"

namespace vexcore {

namespace {

constexpr std::size_t HeadLength = 4;
constexpr std::size_t Room = PacketSize - HeadLength;
constexpr std::size_t FrameHeadLength = 19;
constexpr std::size_t MostPrivateData = 128;
constexpr std::size_t LongestAnnounced = 65520;

std::uint8_t* fill(std::uint8_t* out, std::size_t length) { return std::fill_n(out, length, std::uint8_t{0xFF}); }

std::uint8_t* copy(Bytes bytes, std::uint8_t* out) { return std::copy(bytes.begin(), bytes.end(), out); }

Bytes privateDataOf(const AVStreamDescription& frame) {
    return bytesOf(frame.getPrivateData(), std::min<std::size_t>(frame.getPrivateDataLen(), MostPrivateData));
}

/// The head of the frame as a packet of its elementary stream.
std::uint8_t* writeFrameHead(std::uint8_t streamId, bool key, std::uint64_t time, std::size_t length,
                             std::uint8_t* out) {
    const std::size_t follows = length + FrameHeadLength - 6;
    const std::size_t announced = follows > LongestAnnounced ? 0 : follows;
    const std::uint8_t head[] = {0,
                                 0,
                                 1,
                                 streamId,
                                 static_cast<std::uint8_t>(announced >> 8),
                                 static_cast<std::uint8_t>(announced),
                                 static_cast<std::uint8_t>(0x83 | (key ? 8 : 0)),
                                 0xC0,
                                 10};
    out = std::copy(std::begin(head), std::end(head), out);
    writePesTime(out, 3, time);
    writePesTime(out + 5, 1, time);
    return out + 10;
}

}  // namespace

std::uint8_t* PacketWriter::writeHead(bool unitStart, bool priority, bool adaptation, std::uint8_t* out) {
    out[0] = SyncByte;
    out[1] = static_cast<std::uint8_t>((unitStart ? 0x40 : 0) | (priority ? 0x20 : 0) | (pid_ >> 8 & 0x1F));
    out[2] = static_cast<std::uint8_t>(pid_);
    out[3] = static_cast<std::uint8_t>((adaptation ? 0x30 : 0x10) | counter_);
    counter_ = (counter_ + 1) & 0x0F;
    return out + HeadLength;
}

std::size_t PacketWriter::countSection(const std::string& section) { return (section.size() + 1 + Room - 1) / Room; }

std::uint8_t* PacketWriter::writeSection(const std::string& section, bool priority, std::uint8_t* out) {
    Bytes left = bytesOf(section.data(), section.size());
    for (bool first = true; first || !left.empty(); first = false) {
        std::uint8_t* const end = out + PacketSize;
        out = writeHead(first, priority, false, out);
        if (first) *out++ = 0;  // the section begins at once
        const std::size_t taken = std::min(left.size(), static_cast<std::size_t>(end - out));
        out = copy(left.first(taken), out);
        left = left.subspan(taken);
        out = fill(out, static_cast<std::size_t>(end - out));
    }
    return out;
}

std::size_t PacketWriter::firstRoom(const AVStreamDescription& frame) {
    const std::size_t extra = privateDataOf(frame).size();
    return Room - 8 - (extra == 0 ? 0 : 1 + extra) - FrameHeadLength;
}

std::uint8_t* PacketWriter::writeFirst(std::uint8_t streamId, const AVStreamDescription& frame,
                                       std::span<const DataInfo> pieces, std::uint8_t* out) {
    const bool key = frame.getFrameType() == AVDescription::IFrame;
    const Bytes extra = privateDataOf(frame);
    const std::uint64_t time = static_cast<std::uint64_t>(frame.getTimeStamp()) & TimeMask;
    std::size_t length = 0;
    for (const DataInfo& piece : pieces) length += static_cast<std::size_t>(piece.length);
    std::size_t room = firstRoom(frame);
    const std::size_t stuffing = room - std::min(room, length);

    out = writeHead(true, key, true, out);
    *out++ = static_cast<std::uint8_t>(7 + (extra.empty() ? 0 : 1 + extra.size()) + stuffing);
    const unsigned marks = frame.getDiscontinuityIndicator() ? 0x80 : 0;
    *out++ = static_cast<std::uint8_t>(marks | (key ? 0x60 : 0) | 0x10 | (extra.empty() ? 0 : 0x02));
    writeClock(out, time);
    out[5] = 0;
    out += 6;
    if (!extra.empty()) {
        *out++ = static_cast<std::uint8_t>(extra.size());
        out = copy(extra, out);
    }
    out = fill(out, stuffing);
    out = writeFrameHead(streamId, key, time, length, out);
    for (const DataInfo& piece : pieces) {
        const std::size_t taken = std::min(room, static_cast<std::size_t>(piece.length));
        out = copy(bytesOf(piece.data, taken), out);
        room -= taken;
    }
    return out;
}

std::size_t PacketWriter::countRest(std::size_t length) { return (length + Room - 1) / Room; }

std::uint8_t* PacketWriter::writeRest(Bytes rest, bool priority, std::uint8_t* out) {
    for (; rest.size() >= Room; rest = rest.subspan(Room)) {
        out = writeHead(false, priority, false, out);
        std::memcpy(out, rest.data(), Room);
        out += Room;
    }
    if (rest.empty()) return out;
    const std::size_t unused = Room - 1 - rest.size();
    out = writeHead(false, priority, true, out);
    *out++ = static_cast<std::uint8_t>(unused);
    if (unused > 0) {
        *out++ = priority ? 0x20 : 0;
        out = fill(out, unused - 1);
    }
    return copy(rest, out);
}

}  // namespace vexcore
