/*
 * Carries sound both ways over TCP: read takes frames from the device, write sends it pieces of a
 * transport stream. write never queues more than one packet; what is left of it in unsent_ goes
 * first at the next call.
 */
#include "vexcore/live/TSAudioConnectors.h"

#include "vexcore/live/StreamPackets.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {
namespace {

constexpr std::size_t soundRoom = 1 << 13;
// Fifty frames in a row may be passed over with 0; the fifty-first returns -210.
constexpr int mostRefusals = 50;

}  // namespace

TSAudioTCPConnector::TSAudioTCPConnector(const DeviceInfoEx& device, int cameraId)
    : channel_(device, cameraId, TSAudioChannel::Way::fromDevice), cameraId_(cameraId), packets_(soundRoom) {}

int TSAudioTCPConnector::read(AVData& frame, bool, bool, int timeoutMs) {
    AVPacketHead head;
    const auto next = [&] { return nextStreamFrame(packets_, head, frame); };
    const int result = receiveNext(channel_.media(), packets_, next, timeoutMs);
    if (result == 0) frame.setCameraNo(cameraId_);
    return result;
}

TSAudioTCPTransfer::TSAudioTCPTransfer(const DeviceInfoEx& device)
    : channel_(device, 0, TSAudioChannel::Way::toDevice) {}

int TSAudioTCPTransfer::write(AVData& frame) {
    const std::uint32_t number = sent_++;  // also of what is passed over, so that the device can tell
    if (const int result = sendRest(channel_.media(), unsent_)) return result;
    // The earlier packet is still incomplete on the connection, and a new one would land in its
    // middle, so this frame is dropped.
    if (!unsent_.empty()) return ++refusals_ > mostRefusals ? -210 : 0;
    refusals_ = 0;
    // Pieces that are already a transport stream go out as they are; only elementary frames are
    // packed.
    if (frame.getStreamFormat() == AVData::ElementaryStream) {
        if (const int result = packer_.pack(frame)) return result;
    }
    unsent_ = writeStreamPiece(frame, number);
    return sendRest(channel_.media(), unsent_);
}

}  // namespace vexcore
