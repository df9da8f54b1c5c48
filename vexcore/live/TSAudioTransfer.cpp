#include "vexcore/live/TSAudioTransfer.h"

#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/live/StreamPackets.h"

namespace vexcore {
namespace {

constexpr int mostRefusals = 50;

// Over RTP the heads that go before a frame elsewhere stand in an extension of its packet.
constexpr std::uint16_t headExtension = 100;
constexpr std::size_t extensionLength = 72;
constexpr std::uint8_t payloadType = 100;
constexpr std::int64_t microsecondsPerTick = quenor::Second / TSAudioChannel::clockRate;

}  // namespace

int TSAudioTCPTransfer::write(AVData& frame) {
    const std::uint32_t number = sent_++;  // also of what is passed over, so that the device can tell
    if (const int result = channel_.connection().sendRest(unsent_)) return result;
    if (!unsent_.empty()) return ++refusals_ > mostRefusals ? Result::CannotSend : 0;
    refusals_ = 0;
    if (const int result = packer_.pack(frame)) return result;
    unsent_ = writeStreamPiece(frame, number);
    return channel_.connection().sendRest(unsent_);
}

int TSAudioRTPTransfer::write(AVData& frame) {
    constexpr bool asks = false;  // it is asked every half a minute anyway
    if (channel_.channel().isForgotten(asks)) return channel_.rtp().endedBy(Result::CannotSend);
    const std::uint32_t number = sent_++;
    const std::int64_t time = frame.getTimeStamp();
    if (const int result = packer_.pack(frame)) return result;
    const std::string piece = writeStreamPiece(frame, number);
    std::string heads = piece.substr(0, AVPacketHead::Length);
    heads.resize(extensionLength);
    quenor::RtpPacket packet;
    packet.payloadType = payloadType;
    packet.marker = true;
    packet.timestamp = static_cast<std::uint32_t>(time / microsecondsPerTick);
    packet.extensionId = headExtension;
    packet.extension = heads;
    packet.payload = std::string_view(piece).substr(AVPacketHead::Length);
    return channel_.rtp().session().send(packet) ? 0 : channel_.rtp().endedBy(Result::CannotSend);
}

}  // namespace vexcore
