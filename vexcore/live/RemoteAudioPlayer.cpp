#include "vexcore/RemoteAudioPlayer.h"

#include <mutex>

#include "vexcore/AVFrameData.h"
#include "vexcore/EncoderType.h"
#include "vexcore/Results.h"
#include "vexcore/live/Opened.h"
#include "vexcore/live/TSAudioTransfer.h"

namespace vexcore {

struct RemoteAudioPlayer::State {
    DeviceInfoEx device;
    TransferProtocol protocol = TransferProtocol::tcp;
    Opened<TSAudioTransfer> sound;
    std::mutex writing;  // a turn; close() needs none
};

RemoteAudioPlayer::RemoteAudioPlayer() : state_(std::make_unique<State>()) {}
RemoteAudioPlayer::RemoteAudioPlayer(const DeviceInfo& device) : RemoteAudioPlayer() { state_->device = device; }
RemoteAudioPlayer::RemoteAudioPlayer(const DeviceInfoEx& device) : RemoteAudioPlayer() { state_->device = device; }
RemoteAudioPlayer::~RemoteAudioPlayer() { close(); }

void RemoteAudioPlayer::setDeviceInfo(const DeviceInfo& device) { state_->device = device; }
void RemoteAudioPlayer::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteAudioPlayer::setTransferProtocol(int protocol) { state_->protocol = toTransferProtocol(protocol); }

int RemoteAudioPlayer::open() {
    const TransferProtocol protocol = state_->protocol;
    if (protocol == TransferProtocol::unknown) return Result::UnknownProtocol;
    const auto make = [&]() -> std::shared_ptr<TSAudioTransfer> {
        if (protocol == TransferProtocol::rtp) return std::make_shared<TSAudioRTPTransfer>(state_->device);
        return std::make_shared<TSAudioTCPTransfer>(state_->device);
    };
    return state_->sound.open(make, [](TSAudioTransfer& sound) { return sound.open(); });
}
void RemoteAudioPlayer::close() { state_->sound.close(); }

int RemoteAudioPlayer::write(AVFrameData& frame) { return write(frame, AVFrameData::ElementaryStream); }
int RemoteAudioPlayer::writeTS(AVFrameData& frame) { return write(frame, AVFrameData::TransportStream); }

int RemoteAudioPlayer::write(AVFrameData& frame, int format) {
    const std::lock_guard turn(state_->writing);
    const auto sound = state_->sound.get();
    if (!sound) return Result::NotOpen;
    const bool isSound = frame.getESStreamType() == AVFrameData::Audio && frame.getEncoderType() == EncoderType::G7231;
    if (frame.getStreamFormat() != format || !isSound) return Result::WrongFormat;
    if (frame.getData() == nullptr) return Result::NullPointer;
    AVData data;
    data.setDescription(frame);
    data.setData(frame.getData(), frame.getDataLen());
    return sound->write(data);
}

}  // namespace vexcore
