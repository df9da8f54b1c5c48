#include "vexcore/media/PsHeaders.h"

#include <algorithm>
#include <utility>

#include "vexcore/media/Crc32Mpeg2.h"
#include "vexcore/media/PsBitWriter.h"
#include "vexcore/media/PsStreamMap.h"

namespace vexcore {

namespace {

constexpr unsigned StartCode = 1, PackHeader = 0xBA, SystemHeader = 0xBB, StreamMap = 0xBC;
constexpr unsigned PrivateData = 0x06;  // the type of streams that have none of their own
constexpr unsigned LanguageLength = 6;

PsBitWriter begin(unsigned code) { return PsBitWriter().write(24, StartCode).write(8, code); }

/// Streams that have nothing between their length and their payload.
bool isBare(std::uint8_t id) {
    constexpr std::uint8_t Ids[] = {0xB0, 0xB1, 0xBC, 0xBE, 0xBF, 0xF2, 0xF8, 0xFF};
    return std::find(std::begin(Ids), std::end(Ids), id) != std::end(Ids);
}

std::string mpeg2Fields(const PsFrame& frame, bool first) {
    PsBitWriter out;
    out.write(8, 0x80).write(8, first ? 0x81 : 0).write(8, first ? 22 : 0);
    if (!first) return out.bytes();
    out.write(4, 2).writeTime(frame.pts / 300);
    out.write(8, 0x8E).write(64, static_cast<std::uint64_t>(frame.time));
    out.write(32, static_cast<std::uint32_t>(frame.bitRate)).write(8, frame.frameRate).write(24, 0xFFFFFF);
    return out.bytes();
}

std::string mpeg1Fields(const PsFrame& frame, bool first, bool video) {
    PsBitWriter out;
    if (!first) return out.write(8, 0x0F).bytes();
    const bool both = video || (frame.dts != 0 && frame.pts != frame.dts);
    out.write(4, both ? 3 : 2).writeTime(frame.pts / 300);
    if (both) out.write(4, 1).writeTime(frame.dts / 300);
    return out.bytes();
}

}  // namespace

std::string writePackHeader(bool mpeg2, std::uint64_t ticks, std::uint32_t rate) {
    PsBitWriter out = begin(PackHeader);
    out.write(mpeg2 ? 2 : 4, mpeg2 ? 1 : 2).writeTime(ticks / 300);
    if (mpeg2) out.write(9, ticks % 300);
    out.write(1, 1).write(22, rate).write(1, 1);
    if (mpeg2) out.write(1, 1).write(5, 0x1F).write(3, 0);
    return out.bytes();
}

std::string writeSystemHeader(const std::vector<PsStreamFormat>& streams, std::uint32_t rate) {
    unsigned audio = 0, video = 0;
    PsBitWriter bounds;  // of the buffers that the streams need
    bool hasPrivate = false;
    for (const PsStreamFormat& stream : streams) {
        const bool isVideo = stream.category == PsStreamFormat::Video;
        video += isVideo;
        audio += stream.category == PsStreamFormat::Audio;
        if (stream.isPrivate() && std::exchange(hasPrivate, true)) continue;
        bounds.write(8, stream.packetId()).write(2, 3);
        bounds.write(1, isVideo).write(13, isVideo ? 409'600 / 1024 : 4096 / 128);
    }
    PsBitWriter out = begin(SystemHeader);
    out.write(16, 6 + bounds.bytes().size()).write(1, 1).write(22, rate).write(1, 1);
    out.write(6, audio).write(4, 0).write(1, 1).write(5, video).write(1, 1).write(7, 0x7F);
    return out.bytes() + bounds.bytes();
}

std::string writeStreamMap(const std::vector<PsStreamFormat>& streams, unsigned version) {
    PsBitWriter entries;
    for (const PsStreamFormat& stream : streams) {
        const bool tells = stream.language.size() == 3;
        entries.write(8, stream.type == PsStreamFormat::NoType ? PrivateData : static_cast<unsigned>(stream.type));
        entries.write(8, stream.packetId()).write(16, tells ? LanguageLength : 0);
        if (!tells) continue;
        entries.write(8, PsStreamMap::LanguageTag).write(8, LanguageLength - 2);
        for (const char letter : stream.language) entries.write(8, static_cast<unsigned char>(letter));
        entries.write(8, 0);
    }
    const std::size_t length = entries.bytes().size();
    PsBitWriter out = begin(StreamMap);
    out.write(16, 10 + length).write(3, 7).write(5, version).write(7, 0x7F).write(1, 1).write(16, 0).write(16, length);
    const std::string map = out.bytes() + entries.bytes();
    return map + PsBitWriter().write(32, Crc32Mpeg2::compute(map.data(), map.size())).bytes();
}

std::string writePacketHeader(bool mpeg2, const PsStreamFormat& stream, const PsFrame& frame, bool first,
                              std::size_t payload) {
    std::string fields;
    if (!isBare(stream.packetId())) {
        const bool video = stream.category == PsStreamFormat::Video;
        fields = mpeg2 ? mpeg2Fields(frame, first) : mpeg1Fields(frame, first, video);
    }
    if (stream.isPrivate()) {
        fields += static_cast<char>(stream.streamId);
        fields.append(stream.privateHeadLength() - 1, '\0');
    }
    return begin(stream.packetId()).write(16, fields.size() + payload).bytes() + fields;
}

}  // namespace vexcore
