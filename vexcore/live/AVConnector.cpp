#include "vexcore/live/AVConnector.h"

#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/live/StreamPackets.h"
#include "vexcore/messages/BinaryAudioStreamRequestCommand.h"
#include "vexcore/messages/BinaryAudioStreamResponseCommand.h"
#include "vexcore/messages/BinaryVideoStreamRequestCommand.h"
#include "vexcore/messages/BinaryVideoStreamResponseCommand.h"
#include "vexcore/messages/MakeKeyFrameCommand.h"
#include "vexcore/messages/RunningEncodeQuality.h"
#include "vexcore/messages/StreamClose.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {
namespace {

constexpr int socketBufferSize = 1 << 20;
constexpr std::uint32_t clockRate = 90000;

/// The camera tells and is told the same settings, in another order than their record has.
template <class From, class To>
void copyQuality(const From& from, To& to) {
    to.setImageFormatId(from.getImageFormatId());
    to.setEncodeType(from.getEncodeType());
    to.setVideoSystem(from.getVideoSystem());
    to.setFrameRate(static_cast<std::int32_t>(from.getFrameRate()));
    to.setBitRateType(from.getBitRateType());
    to.setBitRate(from.getBitRate());
    to.setQuant(from.getQuant());
    to.setIFrameInterval(from.getIFrameInterval());
    to.setQuality(from.getQuality());
    to.setCodingFlag(from.getCodingFlag());
}

}  // namespace

AVConnector::AVConnector(const DeviceInfoEx& device, int cameraId, const VideoEncodeQuality& quality,
                         TransferProtocol protocol)
    : device_(device),
      cameraId_(cameraId),
      channel_(device),
      rtp_(protocol == TransferProtocol::rtp ? std::make_unique<RtpChannel>() : nullptr),
      packets_(protocol == TransferProtocol::rtp ? 0 : MediaPacketReader::FirstRoom),
      quality_(quality) {}

void AVConnector::close() {
    if (rtp_) rtp_->close();
    channel_.close();
}

int AVConnector::open(DataChannel::Wish wish) {
    if (rtp_) return channel_.open(DataChannel::Kind::none, wish, [this] { return requestByRtp(); });
    const int result = channel_.open(DataChannel::Kind::commands, wish, [this] { return request(); });
    if (result == 0) channel_.media()->setReceiveBuffer(socketBufferSize);
    return result;
}

int AVConnector::ask(Exchange& device, quenor::Endpoint& place) {
    BinaryVideoStreamRequestCommand request;
    request.setDeviceId(device_.getDeviceID());
    request.setDeviceType(device_.getDeviceType());
    request.setCameraId(cameraId_);
    copyQuality(getQuality(), request);
    StreamClose close;
    close.setCameraId(cameraId_);
    BinaryVideoStreamResponseCommand answer;
    if (const int result = channel_.requestOver(device, {201, 202, 203}, request, answer, close)) return result;
    consumerId_ = answer.getConsumerId();
    place = {answer.getIP(), answer.getPort(), quenor::ipVersionOf(answer.getIPProtoVer())};
    const std::lock_guard guard(mutex_);
    copyQuality(answer, quality_);
    video_.setWidth(answer.getWidth());
    video_.setHeight(answer.getHeight());
    return 0;
}

int AVConnector::request() {
    Exchange device = channel_.here();
    quenor::Endpoint place;
    const int result = ask(device, place);
    return result == 0 ? channel_.media()->tell(channel_.writeAcknowledgement(202)) : result;
}

int AVConnector::requestByRtp() {
    quenor::Endpoint place;
    const int result = channel_.talk([&](Exchange& device) { return ask(device, place); });
    if (result != 0) return result;
    return rtp_->open(findMediaPlace(device_, place), clockRate) == 0 ? 0 : rtp_->endedBy(Result::CannotMakeSocket);
}

int AVConnector::read(AVData& frame, bool noWait, bool, int timeoutMs) {
    if (noWait) timeoutMs = 0;
    AVPacketHead head;
    if (rtp_) {
        Bytes body;
        if (const int result = rtp_->receive(head, body, timeoutMs)) {
            return result == Result::NothingReceived && silence_.isForgotten() ? Result::ConnectionLost : result;
        }
        silence_.hear();
        if (const int result = readStreamFrame(head, body, frame)) return result;
    } else {
        const auto next = [&] { return nextStreamFrame(packets_, head, frame); };
        if (const int result = receiveNext(*channel_.media(), packets_, next, timeoutMs)) return result;
        frame.setSequenceId(head.packetNumber);
    }
    complete(frame);
    return 0;
}

void AVConnector::complete(AVData& frame) {
    channel_.nameSource(frame, cameraId_);
    const std::lock_guard guard(mutex_);
    if (frame.getStreamFormat() == AVData::ElementaryStream && frame.getFrameRate() > 0) {
        quality_.setFrameRate(frame.getFrameRate());
    }
    frame.setImageFormatId(quality_.getImageFormatId());
    frame.setVideoSystem(quality_.getVideoSystem());
}

int AVConnector::askForSound(Exchange& device) {
    BinaryAudioStreamRequestCommand request;
    request.setDeviceId(device_.getDeviceID());
    request.setDeviceType(device_.getDeviceType());
    request.setCameraId(cameraId_);
    request.setVideoConsumerId(consumerId_);
    BinaryAudioStreamResponseCommand answer;
    if (const int result = device.ask(301, request, 302, answer)) return result;
    const std::lock_guard guard(mutex_);
    audio_.setChannels(answer.getChannels());
    audio_.setSamplesPerSec(answer.getSamplesPerSec());
    audio_.setBitsPerSample(answer.getBitsPerSample());
    audio_.setEncodeType(answer.getEncodeType());
    return 0;
}

int AVConnector::startAudio() {
    if (hasAudio_) return 0;
    const int result = rtp_ ? channel_.talk([&](Exchange& device) { return askForSound(device); })
                            : channel_.talkAtDataPort([&](DeviceConnection& connection, Exchange& device) {
                                  const int refused = askForSound(device);
                                  return refused == 0 ? connection.tell(channel_.writeAcknowledgement(302)) : refused;
                              });
    hasAudio_ = result == 0;
    return result;
}

int AVConnector::stopAudio() {
    if (!hasAudio_) return 0;
    StreamClose close;
    close.setCameraId(cameraId_);
    close.setConsumerId(consumerId_);
    const int result = channel_.tell(channel_.write(303, close));
    hasAudio_ = result != 0;
    return result;
}

int AVConnector::makeKeyFrame() {
    MakeKeyFrameCommand request;
    request.setCameraId(cameraId_);
    request.setComsumerId(consumerId_);
    return channel_.send(241, request);
}

VideoEncodeQuality AVConnector::getQuality() const {
    const std::lock_guard guard(mutex_);
    return quality_;
}
VideoInfo AVConnector::getVideoInfo() const {
    const std::lock_guard guard(mutex_);
    return video_;
}
AudioInfo AVConnector::getAudioInfo() const {
    const std::lock_guard guard(mutex_);
    return audio_;
}

int AVConnector::setQuality(const VideoEncodeQuality& quality) {
    RunningEncodeQuality request;
    request.setQualities({quality});
    request.setConsumerId(consumerId_);
    ConfigureParam param;
    param.cameraId = cameraId_;
    param.imageFormatId = quality.getImageFormatId();
    BinaryVideoStreamResponseCommand answer;
    const int result = channel_.talk(
        [&](Exchange& device) { return device.askPart(1, param, request, 202, answer, Operator::other); });
    if (result != 0) return result;
    const std::lock_guard guard(mutex_);
    quality_ = quality;
    video_.setWidth(answer.getWidth());
    video_.setHeight(answer.getHeight());
    return 0;
}

}  // namespace vexcore
