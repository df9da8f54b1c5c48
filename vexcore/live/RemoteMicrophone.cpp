/*
 * Reads the sound of a camera through a connector for TCP or RTP, chosen when open() runs. read()
 * gives frames and readTS() gives transport stream pieces. Both use the same StreamReader and so
 * take turns, while close() and getAudioInfo() don't wait for them. Settings changed later count
 * from the next open().
 */
#include "vexcore/RemoteMicrophone.h"

#include <mutex>

#include "vexcore/AVFrameData.h"
#include "vexcore/AudioInfo.h"
#include "vexcore/EncoderType.h"
#include "vexcore/Results.h"
#include "vexcore/live/Opened.h"
#include "vexcore/live/StreamReader.h"
#include "vexcore/live/TSAudioConnector.h"

namespace vexcore {
namespace {

// Negative, because open() accepts 0 as a camera number here, unlike RemoteCamera2.
constexpr int noCamera = -1;

}  // namespace

struct RemoteMicrophone::State {
    DeviceInfoEx device;
    int cameraId = noCamera;
    TransferProtocol protocol = TransferProtocol::tcp;
    Opened<TSAudioConnector> sound;

    std::mutex reading;  // a turn; close() needs none
    // Sound has no key frames to wait for, so reading may begin at any point of the stream.
    StreamReader reader{StreamReader::Begin::anywhere};
};

RemoteMicrophone::RemoteMicrophone() : state_(std::make_unique<State>()) {}
RemoteMicrophone::RemoteMicrophone(const DeviceInfo& device, int cameraId) : RemoteMicrophone() {
    state_->device = device;
    state_->cameraId = cameraId;
}
RemoteMicrophone::RemoteMicrophone(const DeviceInfoEx& device, int cameraId) : RemoteMicrophone() {
    state_->device = device;
    state_->cameraId = cameraId;
}
RemoteMicrophone::~RemoteMicrophone() { close(); }

void RemoteMicrophone::setDeviceInfo(const DeviceInfo& device) { state_->device = device; }
void RemoteMicrophone::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteMicrophone::setCameraID(int cameraId) { state_->cameraId = cameraId; }
// The setter has no result, so a number that maps to TransferProtocol::unknown is refused later,
// by open().
void RemoteMicrophone::setTransferProtocol(int protocol) { state_->protocol = toTransferProtocol(protocol); }

int RemoteMicrophone::open() {
    if (state_->cameraId == noCamera) return Result::InvalidParameter;
    const TransferProtocol protocol = state_->protocol;
    if (protocol == TransferProtocol::unknown) return Result::UnknownProtocol;
    // The return type is spelled out because the branches return pointers to different classes,
    // from which a lambda can't deduce one type. With unknown already refused, whatever isn't rtp
    // goes by TCP.
    const auto make = [&]() -> std::shared_ptr<TSAudioConnector> {
        if (protocol == TransferProtocol::rtp)
            return std::make_shared<TSAudioRTPConnector>(state_->device, state_->cameraId);
        return std::make_shared<TSAudioTCPConnector>(state_->device, state_->cameraId);
    };
    return state_->sound.open(make, [](TSAudioConnector& sound) { return sound.open(); });
}
void RemoteMicrophone::close() { state_->sound.close(); }

int RemoteMicrophone::read(AVFrameData& frame) {
    const std::lock_guard turn(state_->reading);
    const auto source = state_->sound.get();
    return source ? state_->reader.readFrame(source, frame, {}) : Result::NotOpen;
}

int RemoteMicrophone::readTS(AVFrameData& frame) {
    const std::lock_guard turn(state_->reading);
    const auto source = state_->sound.get();
    if (!source) return Result::NotOpen;
    // A failure returns before the fields below are changed.
    if (const int result = state_->reader.readTS(source, frame, {})) return result;
    // These pieces say nothing about themselves.
    if (frame.getESStreamType() != 0) frame.setEncoderType(EncoderType::NoEncoder);
    frame.setESStreamType(0);
    frame.setFrameType(0);
    frame.setSequenceId(0);
    frame.setTimeStamp(0);
    frame.setBitRate(0);
    return 0;
}

int RemoteMicrophone::getAudioInfo(AudioInfo& info) {
    // No turn is taken, so this answers while a read is waiting. Without a connector the caller's
    // info stays untouched.
    const auto source = state_->sound.get();
    if (!source) return Result::NotOpen;
    info = source->getAudioInfo();
    return 0;
}

}  // namespace vexcore
