#include "vexcore/live/MicrophoneTCPConnector.h"

#include "vexcore/live/StreamPackets.h"
#include "vexcore/messages/MicrophoneCloseCommand.h"
#include "vexcore/messages/MicrophoneRequestCommand.h"
#include "vexcore/messages/MicrophoneResponseCommand.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {

MicrophoneTCPConnector::MicrophoneTCPConnector(const DeviceInfoEx& device, int cameraId, int encodeType)
    : channel_(device), cameraId_(cameraId), encodeType_(encodeType), packets_(1 << 13) {}

int MicrophoneTCPConnector::open() {
    return channel_.open(DataChannel::Kind::sound, [this] {
        MicrophoneRequestCommand request;
        request.setCameraId(cameraId_);
        request.setEncodeType(encodeType_);
        MicrophoneCloseCommand close;
        close.setCameraId(cameraId_);
        MicrophoneResponseCommand answer;
        return channel_.request({330, 331, 332}, request, answer, close);
    });
}

int MicrophoneTCPConnector::read(AVData& frame, bool, bool, int timeoutMs) {
    AVPacketHead head;
    const auto next = [&] { return nextStreamFrame(packets_, head, frame); };
    const int result = receiveNext(*channel_.media(), packets_, next, timeoutMs);
    if (result == 0) channel_.nameSource(frame, cameraId_);
    return result;
}

}  // namespace vexcore
