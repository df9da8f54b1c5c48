/*
 * Reads a camera's sound over TCP in an encoding that the caller chooses. The device, camera
 * number and encode type are stored until open() builds a MicrophoneTCPConnector from them, so
 * later changes need another open(). All four read methods go through State::read(), which lends
 * them one shared StreamReader in turn.
 */
#include "vexcore/RemoteMicrophone2.h"

#include <mutex>

#include "vexcore/EncoderType.h"
#include "vexcore/Results.h"
#include "vexcore/live/MicrophoneTCPConnector.h"
#include "vexcore/live/Opened.h"
#include "vexcore/live/StreamReader.h"

namespace vexcore {
namespace {

// Zero passes the check in open() as a camera number, so the mark for none is negative.
constexpr int noCamera = -1;

}  // namespace

struct RemoteMicrophone2::State {
    DeviceInfoEx device;
    int cameraId = noCamera;
    // Used unless the constructor or setEncodeType() gives another. The number isn't checked here
    // but handed to the connector as it is.
    int encodeType = EncoderType::G711A;
    Opened<MicrophoneTCPConnector> sound;

    std::mutex reading;  // a turn; close() needs none
    StreamReader reader{StreamReader::Begin::anywhere};

    // Read is deduced as a pointer to a StreamReader method. The way is an ordinary parameter,
    // since a braced list such as {} or {.copies = false} couldn't be deduced as a template
    // argument.
    template <class Read>
    int read(Read form, AVFrameData& frame, const StreamReader::Way& way) {
        const std::lock_guard turn(reading);
        // Fetched after the turn is taken, so a read that queued behind another one doesn't go on
        // with a connector closed in the meantime.
        const auto source = sound.get();
        return source ? (reader.*form)(source, frame, way) : Result::NotOpen;
    }
};

RemoteMicrophone2::RemoteMicrophone2() : state_(std::make_unique<State>()) {}
RemoteMicrophone2::RemoteMicrophone2(const DeviceInfoEx& device, int cameraId, int encodeType) : RemoteMicrophone2() {
    state_->device = device;
    state_->cameraId = cameraId;
    state_->encodeType = encodeType;
}
RemoteMicrophone2::~RemoteMicrophone2() { close(); }

void RemoteMicrophone2::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteMicrophone2::setCameraID(int cameraId) { state_->cameraId = cameraId; }
void RemoteMicrophone2::setEncodeType(int encodeType) { state_->encodeType = encodeType; }

int RemoteMicrophone2::open() {
    if (state_->cameraId == noCamera) return Result::InvalidParameter;
    const auto make = [this] {
        return std::make_shared<MicrophoneTCPConnector>(state_->device, state_->cameraId, state_->encodeType);
    };
    return state_->sound.open(make, [](MicrophoneTCPConnector& sound) { return sound.open(); });
}
void RemoteMicrophone2::close() { state_->sound.close(); }

int RemoteMicrophone2::read(AVFrameData& frame) { return state_->read(&StreamReader::readFrame, frame, {}); }
// Differs from read() in the copies flag alone. The other fields of Way keep their defaults, and
// the turn is the same.
int RemoteMicrophone2::readEx(AVFrameData& frame) {
    return state_->read(&StreamReader::readFrame, frame, {.copies = false});
}
int RemoteMicrophone2::readTS(AVFrameData& frame) { return state_->read(&StreamReader::readTS, frame, {}); }
int RemoteMicrophone2::readTSEx(AVFrameData& frame) {
    return state_->read(&StreamReader::readTS, frame, {.copies = false});
}

}  // namespace vexcore
