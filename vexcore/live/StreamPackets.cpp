/*
 * Translates between frames and the packets in which they travel. On the way in, a packet's head
 * decides whether the body starts with an info head or is a bare piece; on the way out, both kinds
 * go through writePacket, which puts the packet head in front. The reader and the writers
 * therefore have to agree on the layout: packet head, info head for elementary streams, data.
 */
#include "vexcore/live/StreamPackets.h"

#include <string_view>

#include "base/text/Buffer.h"
#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/media/AVFrameInfoHead.h"

namespace vexcore {

int nextStreamFrame(MediaPacketReader& packets, AVPacketHead& head, AVData& frame) {
    Bytes body;
    const int result = packets.next(head, body);
    return result == 0 ? readStreamFrame(head, body, frame) : result;
}

int readStreamFrame(const AVPacketHead& head, Bytes body, AVData& frame) {
    if (head.streamFormat == AVData::ElementaryStream) {
        AVFrameInfoHead info;
        if (!info.read(body)) return Result::DamagedHead;
        info.describe(frame);
        // The info head is cut off, so that the frame's data begins with the media itself.
        body = body.subspan(AVFrameInfoHead::Length);
    } else {
        // A piece has no info head, so the packet's head stands in: its version gives the frame
        // type and its number the sequence id. The rest is set to 0, lest values of an earlier
        // frame stay in a reused AVData.
        frame.setESStreamType(0);
        frame.setEncoderType(0);
        frame.setFrameType(head.version);
        frame.setTimeStamp(0);
        frame.setBitRate(0);
        frame.setSequenceId(head.packetNumber);
    }
    frame.setStreamFormat(head.streamFormat);
    frame.setData(reinterpret_cast<const char*>(body.data()), static_cast<int>(body.size()));
    return 0;
}

namespace {

std::string writePacket(int streamFormat, std::uint32_t number, std::string_view first, const AVData& data) {
    const auto length = static_cast<std::size_t>(data.getDataLength());
    AVPacketHead head;
    head.packetNumber = number;
    head.streamFormat = static_cast<std::uint8_t>(streamFormat);
    // Counts what follows the packet head, not the head itself: a piece of 1000 bytes gives 1000,
    // a frame of 1000 bytes gives AVFrameInfoHead::Length more.
    head.length = static_cast<std::uint32_t>(first.size() + length);
    quenor::Buffer bytes;
    bytes.alloc(AVPacketHead::Length);
    head.write(bytes);
    // Built and appended by length, as the bytes are binary and may contain zeros.
    return std::string(bytes.getData(), AVPacketHead::Length).append(first).append(data.getData(), length);
}

}  // namespace

std::string writeStreamFrame(const AVData& frame, std::uint32_t packetNumber, std::uint32_t sequenceId) {
    AVFrameInfoHead info(frame, static_cast<std::uint32_t>(frame.getDataLength()));
    info.sequenceId = sequenceId;
    quenor::Buffer head;
    head.alloc(AVFrameInfoHead::Length);
    info.write(head);
    return writePacket(frame.getStreamFormat(), packetNumber, {head.getData(), AVFrameInfoHead::Length}, frame);
}

std::string writeStreamPiece(const AVData& piece, std::uint32_t packetNumber) {
    return writePacket(AVData::TransportStream, packetNumber, {}, piece);
}

}  // namespace vexcore
