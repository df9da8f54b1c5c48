/*
 * Keeps the settings of a camera's live stream and passes reads and commands to the connector that
 * open() makes from them. A setter changes the stored value alone, so a running connector isn't
 * told and the next open() uses it. Reads pass through State::read() and commands through
 * State::steer(), and both give Result::NotOpen while there is no connector. The two have separate
 * locks, so a read that waits for media doesn't hold up a command such as pause().
 */
#include "vexcore/RemoteCamera2.h"

#include <mutex>

#include "vexcore/Results.h"
#include "vexcore/live/MulticastAVDataConnector.h"
#include "vexcore/live/Opened.h"
#include "vexcore/live/StreamReader.h"
#include "vexcore/live/UnicastAVDataConnector.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {

using Stream = AVDataConnector;

struct RemoteCamera2::State {
    std::mutex mutex;  // of the settings
    DeviceInfoEx device;
    int timeoutMs = Timeouts::answer;
    int cameraId = 0;
    int streamId = 1;
    int socketBufferSize = 1 << 20;
    bool isMulticast = false;

    // get() gives a shared pointer, so a call under way keeps its connector object alive even when
    // close() runs meanwhile.
    Opened<Stream> stream;
    // Reads take turns, and so do commands; close() needs no turn.
    std::mutex reading;
    std::mutex steering;
    StreamReader reader;

    // The member pointer picks the StreamReader method, so all read variants share one lock and
    // one reader, whose state carries over from call to call.
    int read(int (StreamReader::*form)(const std::shared_ptr<FrameSource>&, AVFrameData&, const StreamReader::Way&),
             AVFrameData& frame, const StreamReader::Way& way) {
        // The turn comes before stream.get(). A call that has waited here then gets the connector
        // of that moment, not one that was closed during the wait.
        const std::lock_guard turn(reading);
        const auto source = stream.get();
        return source ? (reader.*form)(source, frame, way) : Result::NotOpen;
    }
    template <class Command>
    int steer(Command command) {
        const std::lock_guard turn(steering);
        const auto target = stream.get();
        return target ? command(*target) : Result::NotOpen;
    }
    // The lock is held while the connector is built, so no setter changes a value that the
    // constructor is reading. The multicast connector gets neither timeout nor buffer size, so
    // setTimeout() and setSocketBufSize() have no effect in that mode.
    std::shared_ptr<Stream> make() {
        const std::lock_guard guard(mutex);
        if (isMulticast) return std::make_shared<MulticastAVDataConnector>(device, cameraId, streamId);
        return std::make_shared<UnicastAVDataConnector>(device, cameraId, streamId, timeoutMs, socketBufferSize);
    }
    template <class Value>
    void set(Value& setting, const Value& value) {
        const std::lock_guard guard(mutex);
        setting = value;
    }
};

RemoteCamera2::RemoteCamera2() : state_(std::make_unique<State>()) {}
// The delegated constructor makes state_ first. The fields are then written without the lock,
// since no other thread can know this object yet.
RemoteCamera2::RemoteCamera2(const DeviceInfoEx& device, int cameraId, int streamId) : RemoteCamera2() {
    state_->device = device;
    state_->cameraId = cameraId;
    state_->streamId = streamId;
}
RemoteCamera2::~RemoteCamera2() { close(); }

void RemoteCamera2::setDeviceInfo(const DeviceInfoEx& device) { state_->set(state_->device, device); }
// Zero and negative values bring the default back: setTimeout(3000) stores 3000, setTimeout(0)
// stores Timeouts::answer.
void RemoteCamera2::setTimeout(int ms) { state_->set(state_->timeoutMs, ms > 0 ? ms : Timeouts::answer); }
void RemoteCamera2::setCameraId(int cameraId) { state_->set(state_->cameraId, cameraId); }
void RemoteCamera2::setDefaultStreamId(int streamId) { state_->set(state_->streamId, streamId); }
void RemoteCamera2::setSocketBufSize(int bytes) { state_->set(state_->socketBufferSize, bytes); }

void RemoteCamera2::setMulticastFlag(bool on) { state_->set(state_->isMulticast, on); }
bool RemoteCamera2::getMulticastFlag() const {
    const std::lock_guard guard(state_->mutex);
    return state_->isMulticast;
}

int RemoteCamera2::open() {
    State& state = *state_;
    {
        // This lock must end before stream.open(), because make() locks the same mutex and
        // std::mutex can't be locked twice by one thread.
        const std::lock_guard guard(state.mutex);
        // Zero means not chosen. The camera number starts as 0, so a default-constructed object
        // needs setCameraId() first, while the stream number already starts as 1.
        if (state.cameraId == 0 || state.streamId == 0) return Result::InvalidParameter;
    }
    return state.stream.open([&] { return state.make(); },
                             [&](Stream& stream) { return stream.open(state.stream.getWish()); });
}

void RemoteCamera2::close() { state_->stream.close(); }
void RemoteCamera2::allow(bool on) { state_->stream.allow(on); }

int RemoteCamera2::read(AVFrameData& frame) { return state_->read(&StreamReader::readFrame, frame, {}); }
// Way is filled by position here, so these values must stay in the order of its fields.
int RemoteCamera2::readEx(AVFrameData& frame, bool noWait, bool allowReceive) {
    return state_->read(&StreamReader::readFrame, frame, {false, noWait, allowReceive});
}
int RemoteCamera2::readTS(AVFrameData& frame) { return state_->read(&StreamReader::readTS, frame, {}); }
int RemoteCamera2::readTSEx(AVFrameData& frame) {
    return state_->read(&StreamReader::readTS, frame, {.copies = false});
}
int RemoteCamera2::readPS(AVFrameData& frame) { return state_->read(&StreamReader::readPS, frame, {}); }
int RemoteCamera2::readPSEx(AVFrameData& frame) {
    return state_->read(&StreamReader::readPS, frame, {.copies = false});
}

namespace {

// The type is captured by value, because the returned lambda is called after control() has ended.
auto control(Stream::Control type) {
    return [type](Stream& stream) { return stream.control(type); };
}

}  // namespace

int RemoteCamera2::pause() { return state_->steer(control(Stream::Control::pause)); }
int RemoteCamera2::resume() {
    return state_->steer([this](Stream& stream) {
        // The reader is told before the device is, so that no frame sent after the command can get
        // in ahead of it. Without a connector steer() doesn't call this lambda, and the reader
        // stays as it was.
        state_->reader.awaitKeyFrame();
        return stream.control(Stream::Control::resume);
    });
}
int RemoteCamera2::keepAlive() { return state_->steer(control(Stream::Control::keepAlive)); }
int RemoteCamera2::stopPFrame() { return state_->steer(control(Stream::Control::stopPFrame)); }
int RemoteCamera2::resumePFrame() { return state_->steer(control(Stream::Control::resumePFrame)); }
int RemoteCamera2::startAudio() {
    return state_->steer([](Stream& stream) { return stream.startAudio(); });
}
int RemoteCamera2::stopAudio() {
    return state_->steer([](Stream& stream) { return stream.stopAudio(); });
}
int RemoteCamera2::startIntelligenceAnalyse() {
    return state_->steer([](Stream& stream) { return stream.startIntelligenceAnalyse(); });
}
int RemoteCamera2::stopIntelligenceAnalyse() {
    return state_->steer([](Stream& stream) { return stream.stopIntelligenceAnalyse(); });
}
int RemoteCamera2::setCurrentStreamId(int streamId) {
    return state_->steer([=](Stream& stream) { return stream.setCurrentStreamId(streamId); });
}
int RemoteCamera2::getCurrentStreamId(int& streamId) {
    return state_->steer([&](Stream& stream) {
        streamId = stream.getCurrentStreamId();
        return 0;
    });
}
int RemoteCamera2::makeKeyFrame() {
    return state_->steer([](Stream& stream) { return stream.makeKeyFrame(); });
}

// It takes no turn, so it answers even while a read is waiting. The handle is written on success
// alone: 12 from the connector gives 12, while a negative number gives Result::NoSocket and leaves
// the caller's value.
int RemoteCamera2::getSocketHandle(unsigned& handle) {
    const auto stream = state_->stream.get();
    if (!stream) return Result::NotOpen;
    const int found = stream->getSocketHandle();
    if (found < 0) return Result::NoSocket;
    handle = static_cast<unsigned>(found);
    return 0;
}

}  // namespace vexcore
