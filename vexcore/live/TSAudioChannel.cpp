/*
 * Asks a device for sound, or to accept it, and sets up the way it travels. open has the data
 * channel run request, which sends the question, notes the audio format from the answer and then
 * either keeps the connection for the sound or replaces it by an RTP channel. close ends both,
 * whichever was used.
 */
#include "vexcore/live/TSAudioChannel.h"

#include "vexcore/messages/StreamClose.h"
#include "vexcore/messages/TSAudioRequestCommand.h"
#include "vexcore/messages/TSAudioResponseCommand.h"

namespace vexcore {

TSAudioChannel::TSAudioChannel(const DeviceInfoEx& device, int cameraId, Way way, TransferProtocol protocol)
    : device_(device), cameraId_(cameraId), command_(static_cast<int>(way)), protocol_(protocol), channel_(device) {}

int TSAudioChannel::open() {
    return channel_.open(DataChannel::Kind::commands, [this] { return request(); });
}

void TSAudioChannel::close() {
    rtp_.close();
    channel_.close();
}

int TSAudioChannel::request() {
    TSAudioRequestCommand request;
    request.setDeviceId(device_.getDeviceID());
    request.setDeviceType(device_.getDeviceType());
    request.setCameraId(cameraId_);
    StreamClose close;
    close.setCameraId(cameraId_);
    TSAudioResponseCommand answer;
    Exchange device = channel_.here();
    // The numbers for asking, answering and ending: 304, 305 and 306 from the device, 307, 308 and
    // 309 to it.
    const DataChannel::Commands commands{command_, command_ + 1, command_ + 2};
    if (const int result = channel_.requestOver(device, commands, request, answer, close)) return result;
    audio_.setChannels(answer.getChannels());
    audio_.setSamplesPerSec(answer.getSamplesPerSec());
    audio_.setBitsPerSample(answer.getBitsPerSample());
    audio_.setEncodeType(answer.getEncodeType());
    // Over TCP the sound uses the very connection that carried the question, so it stays open, and
    // the answer is acknowledged on it.
    if (protocol_ == TransferProtocol::tcp)
        return channel_.media()->tell(channel_.writeAcknowledgement(commands.answer));
    channel_.media()->close();  // it was only for the question
    // The device names the address in its answer; findMediaPlace turns it into the one that is
    // used.
    const quenor::Endpoint media{answer.getIP(), answer.getPort(), quenor::ipVersionOf(answer.getIPProtoVer())};
    return rtp_.open(findMediaPlace(device_, media), clockRate) == 0 ? 0 : rtp_.endedBy(Result::CannotMakeSocket);
}

}  // namespace vexcore
