#include "vexcore/live/AVTCPConnector.h"

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/AVData.h"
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

AVTCPConnector::AVTCPConnector(const DeviceInfoEx& device, int cameraId, const VideoEncodeQuality& quality)
    : device_(device), cameraId_(cameraId), channel_(device, timeoutMs_), quality_(quality) {}

int AVTCPConnector::open() {
    const int result = channel_.open(DataChannel::Kind::commands, [this] { return request(); });
    if (result == 0) channel_.media()->setReceiveBuffer(socketBufferSize);
    return result;
}

std::string AVTCPConnector::closeBody() const {
    StreamClose close;
    close.setCameraId(cameraId_);
    close.setConsumerId(consumerId_);
    quenor::ByteWriter out;
    quenor::writeBinary(close, out);
    return out.bytes();
}

int AVTCPConnector::request() {
    BinaryVideoStreamRequestCommand request;
    request.setDeviceId(device_.getDeviceID());
    request.setDeviceType(device_.getDeviceType());
    request.setCameraId(cameraId_);
    copyQuality(getQuality(), request);
    BinaryVideoStreamResponseCommand answer;
    if (const int result = channel_.here().ask(201, request, 202, answer)) return result;
    consumerId_ = answer.getConsumerId();
    channel_.setLastCommand(channel_.writeBytes(203, closeBody()), DataChannel::LastCommand::apart);
    {
        const std::lock_guard guard(mutex_);
        copyQuality(answer, quality_);
        video_.setWidth(answer.getWidth());
        video_.setHeight(answer.getHeight());
    }
    return channel_.media()->tell(channel_.writeAcknowledgement(202));
}

int AVTCPConnector::read(AVData& frame, int timeoutMs) {
    return receiveNext(
        *channel_.media(), packets_, [&] { return next(frame); }, timeoutMs);
}

int AVTCPConnector::next(AVData& frame) {
    AVPacketHead packet;
    if (const int result = nextStreamFrame(packets_, packet, frame)) return result;
    frame.setCameraNo(cameraId_);
    frame.setSequenceId(packet.packetNumber);
    const std::lock_guard guard(mutex_);
    if (packet.streamFormat == AVData::ElementaryStream && frame.getFrameRate() > 0) {
        quality_.setFrameRate(frame.getFrameRate());
    }
    frame.setImageFormatId(quality_.getImageFormatId());
    frame.setVideoSystem(quality_.getVideoSystem());
    return 0;
}

int AVTCPConnector::startAudio() {
    if (hasAudio_) return 0;
    BinaryAudioStreamRequestCommand request;
    request.setDeviceId(device_.getDeviceID());
    request.setDeviceType(device_.getDeviceType());
    request.setCameraId(cameraId_);
    request.setVideoConsumerId(consumerId_);
    const int result = channel_.talkAtDataPort([&](DeviceConnection& connection, Exchange& device) {
        BinaryAudioStreamResponseCommand answer;
        if (const int refused = device.ask(301, request, 302, answer)) return refused;
        if (const int failed = connection.tell(channel_.writeAcknowledgement(302))) return failed;
        const std::lock_guard guard(mutex_);
        audio_.setChannels(answer.getChannels());
        audio_.setSamplesPerSec(answer.getSamplesPerSec());
        audio_.setBitsPerSample(answer.getBitsPerSample());
        audio_.setEncodeType(answer.getEncodeType());
        return 0;
    });
    hasAudio_ = result == 0;
    return result;
}

int AVTCPConnector::stopAudio() {
    if (!hasAudio_) return 0;
    const int result = channel_.tell(channel_.writeBytes(303, closeBody()));
    hasAudio_ = result != 0;
    return result;
}

int AVTCPConnector::makeKeyFrame() {
    MakeKeyFrameCommand request;
    request.setCameraId(cameraId_);
    request.setComsumerId(consumerId_);
    return channel_.send(241, request);
}

VideoEncodeQuality AVTCPConnector::getQuality() const {
    const std::lock_guard guard(mutex_);
    return quality_;
}
VideoInfo AVTCPConnector::getVideoInfo() const {
    const std::lock_guard guard(mutex_);
    return video_;
}
AudioInfo AVTCPConnector::getAudioInfo() const {
    const std::lock_guard guard(mutex_);
    return audio_;
}

int AVTCPConnector::setQuality(const VideoEncodeQuality& quality) {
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
