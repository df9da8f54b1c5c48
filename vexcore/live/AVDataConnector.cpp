#include "vexcore/live/AVDataConnector.h"

#include "vexcore/messages/AudioStreamCloseCommand.h"
#include "vexcore/messages/AudioStreamRequestCommand.h"
#include "vexcore/messages/MakeKeyFrameCommand.h"
#include "vexcore/messages/VideoStreamCloseCommand.h"
#include "vexcore/messages/VideoStreamRequestCommand.h"
#include "vexcore/messages/VideoStreamResponseCommand.h"

namespace vexcore {

int AVDataConnector::request(int streamFormat, quenor::Endpoint& place) {
    VideoStreamRequestCommand request;
    request.setCameraId(cameraId_);
    request.setStreamId(streamId_);
    request.setStreamFormat(streamFormat);
    VideoStreamCloseCommand close;
    close.setCameraId(cameraId_);
    VideoStreamResponseCommand answer;
    if (const int result = channel_.request({221, 222, 223}, request, answer, close)) return result;
    place = {answer.getIP(), answer.getPort(), quenor::ipVersionOf(answer.getIPProtoVer())};
    consumerId_ = answer.getConsumerId();
    return 0;
}

int AVDataConnector::startAudio() {
    if (hasAudio_) return 0;
    AudioStreamRequestCommand request;
    request.setCameraId(cameraId_);
    request.setStreamId(streamId_);
    request.setComsumerId(consumerId_);
    const int result = channel_.send(321, request);
    hasAudio_ = result == 0;
    return result;
}

int AVDataConnector::stopAudio() {
    if (!hasAudio_) return 0;
    AudioStreamCloseCommand request;
    request.setCameraId(cameraId_);
    request.setConsumerId(consumerId_);
    const int result = channel_.tell(channel_.write(322, request));
    hasAudio_ = result != 0;
    return result;
}

int AVDataConnector::makeKeyFrame() {
    MakeKeyFrameCommand request;
    request.setCameraId(cameraId_);
    request.setComsumerId(consumerId_);
    return channel_.send(241, request);
}

}  // namespace vexcore
