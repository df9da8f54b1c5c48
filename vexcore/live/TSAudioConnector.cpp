/*
 * Reads a microphone's frames over either transport. The TCP side lets receiveNext fill the packet
 * reader from the connection until nextStreamFrame finds a frame; the RTP side gets whole bodies
 * from its channel and reads them directly. Both ignore the flags noWait and allowReceive and name
 * the source of a frame that succeeded.
 */
#include "vexcore/live/TSAudioConnector.h"

#include "vexcore/Results.h"
#include "vexcore/live/StreamPackets.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {
namespace {

constexpr std::size_t soundRoom = 1 << 13;

}  // namespace

TSAudioTCPConnector::TSAudioTCPConnector(const DeviceInfoEx& device, int cameraId)
    : TSAudioConnector(device, cameraId, TransferProtocol::tcp), packets_(soundRoom) {}

int TSAudioTCPConnector::read(AVData& frame, bool, bool, int timeoutMs) {
    AVPacketHead head;
    const auto next = [&] { return nextStreamFrame(packets_, head, frame); };
    const int result = receiveNext(channel_.connection(), packets_, next, timeoutMs);
    if (result == 0) channel_.nameSource(frame);
    return result;
}

int TSAudioRTPConnector::read(AVData& frame, bool, bool, int timeoutMs) {
    AVPacketHead head;
    Bytes body;
    if (const int result = channel_.rtp().receive(head, body, timeoutMs)) {
        // The device is checked only when nothing came; other codes pass unchanged. A forgotten
        // receiver becomes ConnectionLost, since datagrams alone never report an end.
        return result == Result::NothingReceived && silence_.isForgotten() ? Result::ConnectionLost : result;
    }
    // Before the body is read, so that even a damaged frame counts as a sign of life.
    silence_.hear();
    const int result = readStreamFrame(head, body, frame);
    if (result == 0) channel_.nameSource(frame);
    return result;
}

}  // namespace vexcore
