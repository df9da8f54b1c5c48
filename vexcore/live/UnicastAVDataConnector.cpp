#include "vexcore/live/UnicastAVDataConnector.h"

#include "vexcore/AVData.h"
#include "vexcore/messages/AudioStreamCloseCommand.h"
#include "vexcore/messages/AudioStreamRequestCommand.h"
#include "vexcore/messages/ChangeAVStreamCommand.h"
#include "vexcore/messages/IntelligenceAnalyseStreamRequestCommand.h"
#include "vexcore/messages/MakeKeyFrameCommand.h"
#include "vexcore/messages/VideoStreamCloseCommand.h"
#include "vexcore/messages/VideoStreamCtrlCommand.h"
#include "vexcore/messages/VideoStreamRequestCommand.h"
#include "vexcore/messages/VideoStreamResponseCommand.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {

UnicastAVDataConnector::UnicastAVDataConnector(const DeviceInfoEx& device, int cameraId, int streamId, int timeoutMs)
    : channel_(device, timeoutMs), cameraId_(cameraId), streamId_(streamId) {}

int UnicastAVDataConnector::open(int socketBufferSize) {
    const int result = channel_.open(DataChannel::Kind::video, [this] { return request(); });
    if (result == 0) channel_.media()->setReceiveBuffer(socketBufferSize);
    return result;
}

int UnicastAVDataConnector::request() {
    VideoStreamRequestCommand request;
    request.setCameraId(cameraId_);
    request.setStreamId(streamId_);
    request.setDataChannelId(channel_.getId());
    VideoStreamResponseCommand answer;
    if (const int result = channel_.ask(221, request, 222, answer)) return result;
    consumerId_ = answer.getConsumerId();
    VideoStreamCloseCommand close;
    close.setCameraId(cameraId_);
    close.setConsumerId(consumerId_);
    channel_.setLastCommand(channel_.write(223, close), DataChannel::LastCommand::apart);
    return 0;
}

int UnicastAVDataConnector::read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) {
    const bool onlyHeld = noWait && !allowReceive && isDrained_;
    const int result =
        onlyHeld ? packets_.next(frame) : receiveFrame(*channel_.media(), packets_, frame, noWait ? 0 : timeoutMs);
    isDrained_ = result == MediaPacketReader::NotYet;
    if (result == 0) frame.setCameraNo(cameraId_);
    return result;
}

int UnicastAVDataConnector::control(Control type) {
    VideoStreamCtrlCommand command;
    command.setCtrlType(static_cast<int>(type));
    return channel_.media()->tell(channel_.write(224, command));
}

int UnicastAVDataConnector::startAudio() {
    if (hasAudio_) return 0;
    AudioStreamRequestCommand request;
    request.setCameraId(cameraId_);
    request.setStreamId(streamId_);
    request.setComsumerId(consumerId_);
    const int result = channel_.send(321, request);
    hasAudio_ = result == 0;
    return result;
}

int UnicastAVDataConnector::stopAudio() {
    if (!hasAudio_) return 0;
    AudioStreamCloseCommand request;
    request.setCameraId(cameraId_);
    request.setConsumerId(consumerId_);
    const int result = channel_.tell(channel_.write(322, request));
    hasAudio_ = result != 0;
    return result;
}

namespace {

IntelligenceAnalyseStreamRequestCommand analysisOf(int cameraId, int streamId, int consumerId, int type) {
    IntelligenceAnalyseStreamRequestCommand request;
    request.setCameraId(cameraId);
    request.setStreamId(streamId);
    request.setComsumerId(consumerId);
    request.setType(type);
    return request;
}

}  // namespace

int UnicastAVDataConnector::startIntelligenceAnalyse() {
    if (isAnalysing_) return 0;
    const int result = channel_.send(375, analysisOf(cameraId_, streamId_, consumerId_, 1));
    isAnalysing_ = result == 0;
    return result;
}

int UnicastAVDataConnector::stopIntelligenceAnalyse() {
    if (!isAnalysing_) return 0;
    const int result = channel_.tell(channel_.write(375, analysisOf(cameraId_, streamId_, consumerId_, 2)));
    isAnalysing_ = result != 0;
    return result;
}

int UnicastAVDataConnector::setCurrentStreamId(int streamId) {
    ChangeAVStreamCommand request;
    request.setCameraId(cameraId_);
    request.setStreamId(streamId);
    request.setComsumerId(consumerId_);
    VideoStreamResponseCommand answer;
    const int result = channel_.ask(240, request, 222, answer);
    if (result == 0) streamId_ = streamId;
    return result;
}

int UnicastAVDataConnector::makeKeyFrame() {
    MakeKeyFrameCommand request;
    request.setCameraId(cameraId_);
    request.setComsumerId(consumerId_);
    return channel_.send(241, request);
}

}  // namespace vexcore
