#include "vexcore/live/UnicastAVDataConnector.h"

#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/messages/ChangeAVStreamCommand.h"
#include "vexcore/messages/IntelligenceAnalyseStreamRequestCommand.h"
#include "vexcore/messages/VideoStreamCtrlCommand.h"
#include "vexcore/messages/VideoStreamResponseCommand.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {

int UnicastAVDataConnector::open(DataChannel::Wish wish) {
    const auto ask = [this] {
        constexpr int overChannel = 0;
        quenor::Endpoint unused;  // it comes over the channel
        return request(overChannel, unused);
    };
    const int result = channel_.open(DataChannel::Kind::video, wish, ask);
    if (result == 0) channel_.media()->setReceiveBuffer(socketBufferSize_);
    return result;
}

int UnicastAVDataConnector::read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) {
    const bool onlyHeld = noWait && !allowReceive && isDrained_;
    const int result =
        onlyHeld ? packets_.next(frame) : receiveFrame(*channel_.media(), packets_, frame, noWait ? 0 : timeoutMs);
    isDrained_ = result == Result::NothingReceived;
    if (result == 0) channel_.nameSource(frame, cameraId_);
    return result;
}

int UnicastAVDataConnector::control(Control type) {
    VideoStreamCtrlCommand command;
    command.setCtrlType(static_cast<int>(type));
    return channel_.media()->tell(channel_.write(224, command));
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

}  // namespace vexcore
