#include "vexcore/RemoteAudioPlayer2.h"

#include <mutex>

#include "vexcore/AVFrameData.h"
#include "vexcore/EncoderType.h"
#include "vexcore/Results.h"
#include "vexcore/live/InterPhoneTCPConnector.h"
#include "vexcore/live/Opened.h"

namespace vexcore {

struct RemoteAudioPlayer2::State {
    DeviceInfoEx device;
    int encodeType = EncoderType::G711A;
    Opened<InterPhoneTCPConnector> sound;
    std::mutex writing;  // a turn; close() needs none
};

RemoteAudioPlayer2::RemoteAudioPlayer2() : state_(std::make_unique<State>()) {}
RemoteAudioPlayer2::RemoteAudioPlayer2(const DeviceInfoEx& device, int encodeType) : RemoteAudioPlayer2() {
    state_->device = device;
    state_->encodeType = encodeType;
}
RemoteAudioPlayer2::~RemoteAudioPlayer2() { close(); }

void RemoteAudioPlayer2::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteAudioPlayer2::setEncodeType(int encodeType) { state_->encodeType = encodeType; }

int RemoteAudioPlayer2::open() {
    const auto make = [this] { return std::make_shared<InterPhoneTCPConnector>(state_->device, state_->encodeType); };
    return state_->sound.open(make, [](InterPhoneTCPConnector& sound) { return sound.open(); });
}
void RemoteAudioPlayer2::close() { state_->sound.close(); }

int RemoteAudioPlayer2::write(AVFrameData& frame) {
    const std::lock_guard turn(state_->writing);
    const auto sound = state_->sound.get();
    if (!sound) return Result::NotOpen;
    const bool isSound =
        frame.getStreamFormat() == AVFrameData::ElementaryStream && frame.getESStreamType() == AVFrameData::Audio;
    if (!isSound || frame.getEncoderType() != state_->encodeType) return Result::WrongFormat;
    AVData data;
    data.setDescription(frame);
    data.setData(frame.getData(), frame.getDataLen());
    return sound->write(data);
}

}  // namespace vexcore
