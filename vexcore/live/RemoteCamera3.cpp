#include "vexcore/RemoteCamera3.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>

#include "base/thread/ListenerSlot.h"
#include "base/thread/Singlton.h"
#include "platform/ThreadWaker.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/RemoteCamera2.h"
#include "vexcore/session/Errands.h"

namespace vexcore {
namespace {

constexpr int notYet = -213;
constexpr std::int64_t beforeAnotherTry = 1'000'000;  // microseconds
constexpr std::int64_t afterABreak = 100'000;

/// The threads of all cameras. They don't belong to a camera, since it may end within its own listener's call, on that
/// very thread. When the process ends, those that still run are stopped.
class Workers {
public:
    static Workers& getInstance() {
        static Workers* const all = [] {
            quenor::SingltonHolder::getInstance().addInstance(std::make_unique<End>());
            return new Workers;
        }();
        return *all;
    }

    bool start(std::function<void()> run, std::function<void()> stop) {
        const std::lock_guard guard(mutex_);
        if (isEnding_) return false;
        const int number = ++last_;
        const bool isStarted = threads_.start("RemoteCamera3Impl", [this, number, run = std::move(run)] {
            run();
            std::function<void()> unneeded;  // may be the last to hold the camera
            const std::lock_guard ending(mutex_);
            unneeded.swap(stops_[number]);
            stops_.erase(number);
        });
        if (isStarted) stops_[number] = std::move(stop);
        return isStarted;
    }

private:
    struct End : quenor::ISinglton {
        void endWork() override { getInstance().endWork(); }
    };

    void endWork() {
        std::map<int, std::function<void()>> running;
        {
            const std::lock_guard guard(mutex_);
            isEnding_ = true;
            running = stops_;
        }
        for (const auto& [number, stop] : running) stop();
        threads_.join();
    }

    std::mutex mutex_;
    bool isEnding_ = false;
    int last_ = 0;
    std::map<int, std::function<void()>> stops_;  // of those that run
    Errands threads_;
};

}  // namespace

struct RemoteCamera3::State {
    RemoteCamera2 camera;
    quenor::ListenerSlot<IAVDataListener> frames;
    quenor::ListenerSlot<IMessageListener> messages;
    std::atomic<int> format{AVFrameData::ElementaryStream};
    std::atomic<bool> connectsAgain{false};
    std::atomic<bool> hasAudio{false};

    std::mutex mutex;  // for moments
    std::condition_variable ended;
    std::string deviceId;
    int cameraId = 0;
    bool isRunning = false;
    std::thread::id worker;

    std::atomic<bool> stops{true};
    quenor::ThreadWaker waker;

    void run();
    void halt();
    int connect();
    int push();
    void report(int code);
};

void RemoteCamera3::State::run() {
    {
        const std::lock_guard guard(mutex);
        worker = std::this_thread::get_id();
    }
    while (!stops) {
        int result = connect();
        const bool isConnected = result == 0;
        if (!stops) report(result);
        if (isConnected && !stops) result = push();
        camera.close();
        if (!connectsAgain) break;
        if (!stops) waker.sleep(isConnected ? afterABreak : beforeAnotherTry);
    }
    const std::lock_guard guard(mutex);
    isRunning = false;
    worker = {};
    ended.notify_all();
}

/// Lets the thread end as soon as it can.
void RemoteCamera3::State::halt() {
    stops = true;
    waker.wake();
    camera.allow(false);
}

int RemoteCamera3::State::connect() {
    const int result = camera.open();
    return result == 0 && hasAudio ? camera.startAudio() : result;
}

/// Until the stream breaks or nobody wants it any more.
int RemoteCamera3::State::push() {
    AVFrameData frame;
    while (!stops) {
        const int wanted = format;
        const int result = wanted == AVFrameData::TransportStream ? camera.readTSEx(frame)
                           : wanted == AVFrameData::ProgramStream ? camera.readPSEx(frame)
                                                                  : camera.readEx(frame, false, true);
        if (result == 0) {
            frames.call([&](IAVDataListener& listener) {
                if (listener.onAVData(&frame) != 0) stops = true;
            });
        } else if (result != notYet) {
            if (!stops) report(result);
            return result;
        }
    }
    return 0;
}

void RemoteCamera3::State::report(int code) {
    std::string id;
    int number = 0;
    {
        const std::lock_guard guard(mutex);
        id = deviceId;
        number = cameraId;
    }
    messages.call([&](IMessageListener& listener) { listener.onMessage(id.c_str(), number, code); });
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
    state_->deviceId = device.getDeviceID();
    state_->camera.setDeviceInfo(device);
}
void RemoteCamera3::setCameraId(int cameraId) {
    const std::lock_guard guard(state_->mutex);
    state_->cameraId = cameraId;
    state_->camera.setCameraId(cameraId);
}
void RemoteCamera3::setDefaultStreamId(int streamId) { state_->camera.setDefaultStreamId(streamId); }
void RemoteCamera3::setTransferProtocol(int protocol) { state_->camera.setTransferProtocol(protocol); }
void RemoteCamera3::setStreamFormat(int format) { state_->format = format; }
void RemoteCamera3::setAVDataListener(IAVDataListener* listener) { state_->frames.set(listener); }
void RemoteCamera3::setMessageListener(IMessageListener* listener) { state_->messages.set(listener); }

int RemoteCamera3::open() {
    const std::lock_guard guard(state_->mutex);
    if (state_->isRunning) return -11;
    state_->stops = false;
    state_->waker.reset();
    state_->camera.allow(true);
    state_->isRunning =
        Workers::getInstance().start([state = state_] { state->run(); }, [state = state_] { state->halt(); });
    return state_->isRunning ? 0 : -12;
}

void RemoteCamera3::close() {
    State& state = *state_;
    state.halt();
    std::unique_lock lock(state.mutex);
    if (state.worker == std::this_thread::get_id()) return;  // it ends as soon as its listener returns
    state.ended.wait(lock, [&] { return !state.isRunning; });
}

int RemoteCamera3::pause() { return state_->camera.pause(); }
int RemoteCamera3::resume() { return state_->camera.resume(); }
int RemoteCamera3::keepAlive() { return state_->camera.keepAlive(); }
int RemoteCamera3::startAudio() {
    const int result = state_->camera.startAudio();
    if (result == 0) state_->hasAudio = true;
    return result;
}
int RemoteCamera3::stopAudio() {
    const int result = state_->camera.stopAudio();
    if (result == 0) state_->hasAudio = false;
    return result;
}
int RemoteCamera3::setCurrentStreamId(int streamId) {
    state_->camera.setDefaultStreamId(streamId);  // for when it connects again
    return state_->camera.setCurrentStreamId(streamId);
}
int RemoteCamera3::getCurrentStreamId(int& streamId) { return state_->camera.getCurrentStreamId(streamId); }
int RemoteCamera3::makeKeyFrame() { return state_->camera.makeKeyFrame(); }

}  // namespace vexcore
