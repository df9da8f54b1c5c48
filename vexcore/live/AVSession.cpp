#include "vexcore/live/AVSession.h"

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/WindowPoster.h"

namespace vexcore {
namespace {

constexpr std::int64_t beforeAnotherTry = 10 * quenor::Second;
constexpr std::int64_t afterABreak = quenor::Second / 10;

/// Devices refuse with these codes for reasons that another try soon wouldn't change.
constexpr struct {
    int code, state;
} refusals[] = {{Result::UserLoggedInElsewhere, CameraConnection::UserLoggedInElsewhere},
                {Result::UserLocked, CameraConnection::UserLocked},
                {Result::NoPrivilege, CameraConnection::NoPrivilege},
                {Result::TooManyConnections, CameraConnection::TooManyConnections},
                {Result::WrongPassword, CameraConnection::WrongPassword},
                {Result::WrongUserName, CameraConnection::WrongUserName},
                {Result::NotSupported, CameraConnection::NotSupported}};

int stateOf(int code) {
    if (code == 0) return CameraConnection::Works;
    for (const auto& refusal : refusals) {
        if (refusal.code == code) return refusal.state;
    }
    return CameraConnection::Failed;
}

}  // namespace

void AVSession::setNotifyWindow(unsigned window, unsigned messageId, const void* parameter) {
    const std::lock_guard guard(mutex_);
    window_ = window;
    messageId_ = messageId;
    parameter_ = parameter;
}

int AVSession::ofPicture(int (AVDescription::*getter)() const) const {
    const std::lock_guard guard(mutex_);
    return (picture_.*getter)();
}

void AVSession::begin() {
    triesLeft_ = mostTries_;
    lastState_ = 0;
}

int AVSession::connect() {
    if (!connectsAgain_ && triesLeft_ > 0) --triesLeft_;
    const int result = openWithLogin(device_, [this] { return openCamera(); });
    if (isStopping()) return result;
    error_ = result;
    report(stateOf(result));
    sound.begin();
    lastFrameAt_ = quenor::Clock::steady();
    return result;
}

int AVSession::pass() {
    sound.tend([this](bool on) { return turnAudio(on); });
    const int result = read(frame_);
    if (result == Result::WrongEnvironment) {  // it sends no such stream; a new connection won't help
        lastFrameAt_ = quenor::Clock::steady();
        return Result::NothingReceived;
    }
    if (result == Result::NothingReceived) {
        return quenor::Clock::steady() - lastFrameAt_ > longestSilence_ ? Result::ConnectionLost
                                                                        : Result::NothingReceived;
    }
    if (result != 0) {
        report(CameraConnection::Broken);
        return result;
    }
    lastFrameAt_ = quenor::Clock::steady();
    if (frame_.isVideo()) {
        const std::lock_guard guard(mutex_);
        picture_.setDescription(frame_);
    }
    AVData frame;
    frame.setDescription(frame_);
    frame.setData(frame_.getData(), frame_.getDataLen());
    consumers.distribute(frame, [this] { return !isStopping(); });
    return 0;
}

void AVSession::disconnect() {
    closeCamera();
    sound.end();
}

std::int64_t AVSession::pauseAfter(bool wasConnected, int code) {
    if (!connectsAgain_ && triesLeft_ == 0) return never;
    if (wasConnected) return afterABreak;
    return connectsAgain_ || stateOf(code) == CameraConnection::Failed ? beforeAnotherTry : never;
}

/// Each state once, however often it comes in a row.
void AVSession::report(int state) {
    if (isStopping() || state == lastState_) return;
    lastState_ = state;
    unsigned window = 0, messageId = 0;
    const void* parameter = nullptr;
    {
        const std::lock_guard guard(mutex_);
        window = window_;
        messageId = messageId_;
        parameter = parameter_;
    }
    WindowPoster::post(window, messageId, state, parameter);
    messages.call([&](IMessageListener& listener) { listener.onMessage(device_.getDeviceID(), cameraId_, state); });
}

}  // namespace vexcore
