/*
 * Keeps a RemoteCamera2 connected from a thread of its own and pushes what it reads to a listener.
 * open() starts the StreamKeeper, which works through State's overrides: connect() logs in and
 * opens, pass() reads once and delivers, disconnect() cleans up, and pauseAfter() sets the wait
 * before another attempt. Setters and commands come from other threads, so what they share with
 * that thread is atomic or under the mutex. A changed device, camera or stream number also calls
 * tryAnew(). Result codes reach the message listener through report().
 */
#include "vexcore/RemoteCamera3.h"

#include <atomic>
#include <mutex>
#include <string>
#include <utility>

#include "base/thread/ListenerSlot.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/RemoteCamera2.h"
#include "vexcore/Results.h"
#include "vexcore/live/SoundSwitch.h"
#include "vexcore/live/StreamKeeper.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {
namespace {

// A failed attempt is followed by a full second of waiting, a connection that had worked by a
// tenth of one, so a short break costs little picture.
constexpr std::int64_t beforeAnotherTry = quenor::Second;
constexpr std::int64_t afterABreak = quenor::Second / 10;

}  // namespace

struct RemoteCamera3::State : StreamKeeper {
    RemoteCamera2 camera;
    quenor::ListenerSlot<IAVDataListener> frames;
    quenor::ListenerSlot<IMessageListener> messages;
    // Read anew in each pass, so another format applies from the next read on without a new
    // connection.
    std::atomic<int> format{AVFrameData::ElementaryStream};
    std::atomic<bool> connectsAgain{false};
    std::atomic<bool> isPaused{false};
    std::atomic<std::int64_t> lastFrameAt{0};  // or when there could be one again
    SoundSwitch sound;

    std::mutex mutex;  // for moments
    DeviceInfoEx device;
    // RemoteCamera2 gets this number too. The copy here lets setCameraId() see whether it changes
    // and gives report() the number to tell.
    std::atomic<int> cameraId{0};
    std::atomic<int> streamId{1};  // that it connects to

    // Returns a copy, so the mutex isn't held during a login or a listener's call.
    DeviceInfoEx getDevice() {
        const std::lock_guard guard(mutex);
        return device;
    }

    std::shared_ptr<void> companion;  // of the listeners
    // The thread's alone.
    AVFrameData frame;
    bool hasToldUnfit = false;

    int connect() override;
    int pass() override;
    void disconnect() override {
        camera.close();
        sound.end();
        // A pause ends with its connection. If the flag stayed set, isSilent() would be false on
        // the next connection and a stopped stream would go unnoticed.
        isPaused = false;
    }
    std::int64_t pauseAfter(bool wasConnected, int) override {
        if (!connectsAgain) return never;
        return wasConnected ? afterABreak : beforeAnotherTry;
    }
    void allow(bool on) override { camera.allow(on); }
    int report(int code);
    bool isSilent() const;
};

/// Whoever chooses another stream meanwhile is told that it isn't connected yet, and gets that one.
int RemoteCamera3::State::connect() {
    int result = 0, wanted = 0;
    do {
        camera.close();
        // The number is read before opening, so that a change during the opening shows up in the
        // loop condition. With 1 read here and 2 set meanwhile, the finished connection is closed
        // and opened again for 2. A failure leaves the loop at once, and pauseAfter() then decides
        // about another try.
        wanted = streamId;
        result = openWithLogin(getDevice(), [this] { return camera.open(); });
    } while (result == 0 && streamId != wanted);
    sound.begin();
    hasToldUnfit = false;
    // Silence is counted from here, so the time that the login took isn't part of it.
    lastFrameAt = quenor::Clock::steady();
    return report(result);
}

/// Some cameras keep the connection and stop their stream. A new one gets it going.
bool RemoteCamera3::State::isSilent() const {
    // Without automatic reconnection silence never counts as a break, and a paused camera isn't
    // expected to send.
    return connectsAgain && !isPaused && quenor::Clock::steady() - lastFrameAt > Timeouts::stream * 1000LL;
}

int RemoteCamera3::State::pass() {
    sound.tend([this](bool on) { return on ? camera.startAudio() : camera.stopAudio(); });
    // One copy serves both comparisons, so a change in between can't mix them. A format that is
    // neither of the two is read as plain frames.
    const int wanted = format;
    const int result = wanted == AVFrameData::TransportStream ? camera.readTSEx(frame)
                       : wanted == AVFrameData::ProgramStream ? camera.readPSEx(frame)
                                                              : camera.readEx(frame, false, true);
    // A quiet moment goes back unreported. Once isSilent() holds, the same code passes on to the
    // general failure below: the listener is told NothingReceived, and the keeper gets
    // ConnectionLost.
    if (result == Result::NothingReceived && !isSilent()) return result;
    if (result == Result::WrongEnvironment) {  // no such stream can hold this picture; a new connection won't help
        lastFrameAt = quenor::Clock::steady();
        // exchange() gives the former value, so the first unfit picture is reported and those
        // after it are not. Returning 0 keeps the connection, and the new time above keeps it from
        // looking silent.
        if (!std::exchange(hasToldUnfit, true)) report(result);
        return 0;
    }
    if (result != 0) {
        report(result);
        return Result::ConnectionLost;
    }
    lastFrameAt = quenor::Clock::steady();
    // Sound doesn't clear the flag; a video frame that can be delivered does. Unfit picture,
    // sound, unfit picture makes one report, but with a good picture in between it makes two.
    hasToldUnfit = hasToldUnfit && !frame.isVideo();
    // The next pass reads into the same frame, so a listener must copy what it wants to keep
    // before it returns. Any result but 0 asks the thread to end.
    frames.call([this](IAVDataListener& listener) {
        if (listener.onAVData(&frame) != 0) endSoon();
    });
    return 0;
}

/// Gives the code back.
int RemoteCamera3::State::report(int code) {
    // Once a stop is under way the listener hears nothing more, but the caller still gets the
    // code.
    if (isStopping()) return code;
    const DeviceInfoEx told = getDevice();
    const int number = cameraId;
    messages.call([&](IMessageListener& listener) { listener.onMessage(told.getDeviceID(), number, code); });
    return code;
}

RemoteCamera3::RemoteCamera3() : state_(std::make_shared<State>()) {}
RemoteCamera3::RemoteCamera3(const DeviceInfoEx& device, int cameraId, int streamId) : RemoteCamera3() {
    setDeviceInfo(device);
    setCameraId(cameraId);
    setDefaultStreamId(streamId);
}
RemoteCamera3::~RemoteCamera3() { close(); }

void RemoteCamera3::setAutoConnectFlag(bool on) { state_->connectsAgain = on; }
void RemoteCamera3::setDeviceInfo(const DeviceInfoEx& device) {
    const std::lock_guard guard(state_->mutex);
    // Compared before the assignment, so that setting equal data again doesn't disturb a running
    // connection.
    const bool isOther = state_->device != device;
    state_->device = device;
    state_->camera.setDeviceInfo(device);
    if (isOther) state_->tryAnew();
}
void RemoteCamera3::setCameraId(int cameraId) {
    state_->camera.setCameraId(cameraId);
    if (state_->cameraId.exchange(cameraId) != cameraId) state_->tryAnew();
}
void RemoteCamera3::setDefaultStreamId(int streamId) {
    // The camera must have the number before the atomic changes. Otherwise connect() could read
    // the new number, open with the old one and find nothing to repeat.
    state_->camera.setDefaultStreamId(streamId);
    if (state_->streamId.exchange(streamId) != streamId) state_->tryAnew();  // the thread notices by this number
}
void RemoteCamera3::setMulticastFlag(bool on) { state_->camera.setMulticastFlag(on); }
bool RemoteCamera3::getMulticastFlag() const { return state_->camera.getMulticastFlag(); }
void RemoteCamera3::setStreamFormat(int format) { state_->format = format; }
void RemoteCamera3::setAVDataListener(IAVDataListener* listener) { state_->frames.set(listener); }
void RemoteCamera3::setMessageListener(IMessageListener* listener) { state_->messages.set(listener); }

int RemoteCamera3::open() { return state_->start("RemoteCamera3Impl"); }
void RemoteCamera3::close() { state_->stop(); }
bool RemoteCamera3::isRunning() const { return state_->isRunning(); }
void RemoteCamera3::wantAudio(bool on) { state_->sound.want(on); }
// Shared ownership keeps the companion alive as long as State, unless another call replaces it.
void RemoteCamera3::keep(std::shared_ptr<void> companion) { state_->companion = std::move(companion); }
std::string RemoteCamera3::getOtherDeviceId() const { return state_->getOtherDeviceId(); }

int RemoteCamera3::pause() {
    const int result = state_->camera.pause();
    state_->isPaused = result == 0;
    return result;
}
int RemoteCamera3::resume() {
    const int result = state_->camera.resume();
    if (result != 0) return result;
    // The time is renewed before the flag falls. In the other order the thread could see a running
    // camera with a time from before the pause, and drop the connection as silent.
    state_->lastFrameAt = quenor::Clock::steady();
    state_->isPaused = false;
    return 0;
}
int RemoteCamera3::keepAlive() { return state_->camera.keepAlive(); }
int RemoteCamera3::startAudio() {
    const int result = state_->camera.startAudio();
    // The wish is recorded after the device has agreed, whereas wantAudio() records it without
    // asking the device.
    if (result == 0) state_->sound.want(true);
    return result;
}
int RemoteCamera3::stopAudio() {
    const int result = state_->camera.stopAudio();
    if (result == 0) state_->sound.want(false);
    return result;
}
int RemoteCamera3::setCurrentStreamId(int streamId) {
    const int former = state_->streamId;
    setDefaultStreamId(streamId);  // for when it connects again
    const int result = state_->camera.setCurrentStreamId(streamId);
    const bool isAway = result == Result::NotOpen || quenor::isOfNetwork(result);
    // A refusal by a connected device restores the former number: from 1 to 2, refused, leaves 1.
    // When the camera is away or the network fails, 2 stays for the next connection, though the
    // caller still gets the error code.
    if (result != 0 && !isAway) setDefaultStreamId(former);
    return result;
}
int RemoteCamera3::getCurrentStreamId(int& streamId) { return state_->camera.getCurrentStreamId(streamId); }
int RemoteCamera3::makeKeyFrame() { return state_->camera.makeKeyFrame(); }

}  // namespace vexcore
