#include "vexcore/live/StreamPackets.h"

#include "base/text/Buffer.h"
#include "vexcore/AVData.h"
#include "vexcore/media/AVFrameInfoHead.h"

namespace vexcore {

int nextStreamFrame(MediaPacketReader& packets, AVPacketHead& head, AVData& frame) {
    Bytes body;
    if (const int result = packets.next(head, body)) return result;
    if (head.streamFormat == AVData::ElementaryStream) {
        AVFrameInfoHead info;
        if (!info.read(body)) return MediaPacketReader::Broken;
        info.describe(frame);
        body = body.subspan(AVFrameInfoHead::Length);
    } else {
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

std::string writeStreamFrame(const AVData& frame, std::uint32_t packetNumber, std::uint32_t sequenceId) {
    const auto length = static_cast<std::uint32_t>(frame.getDataLength());
    AVFrameInfoHead info(frame, length);
    info.sequenceId = sequenceId;
    AVPacketHead head;
    head.packetNumber = packetNumber;
    head.streamFormat = static_cast<std::uint8_t>(frame.getStreamFormat());
    head.length = static_cast<std::uint32_t>(AVFrameInfoHead::Length) + length;
    quenor::Buffer heads;
    heads.alloc(AVPacketHead::Length + AVFrameInfoHead::Length);
    head.write(heads);
    info.write(heads);
    std::string packet(heads.getData(), static_cast<std::size_t>(heads.getLength()));
    return packet.append(frame.getData(), length);
}

}  // namespace vexcore
