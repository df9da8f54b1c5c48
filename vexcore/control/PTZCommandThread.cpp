#include "vexcore/control/PTZCommandThread.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

#include "base/Settings.h"
#include "dictionary/engine/ByteFields.h"
#include "platform/Poll.h"
#include "vexcore/Results.h"
#include "vexcore/messages/PTZChannelCloseCommand.h"
#include "vexcore/messages/PTZChannelRequestCommand.h"
#include "vexcore/messages/PTZChannelResponseCommand.h"
#include "vexcore/protocol/ResponseCommand.h"

namespace vexcore {
namespace {

using namespace std::chrono_literals;

constexpr int timeoutMs = 3000;
constexpr auto answerTime = 3s;
constexpr auto usualInterval = 20s, intervalAfterFailure = 2s;
constexpr auto goodbyeTime = 500ms;
constexpr std::size_t longestQueue = 5;

constexpr std::string_view stopText = "(0)";

std::string textOf(int operation) { return '(' + std::to_string(operation) + ')'; }

}  // namespace

PTZCommandThread::PTZCommandThread(const DeviceInfoEx& device, int cameraId, bool ignoresLateHeart)
    : cameraId_(cameraId),
      ignoresLateHeart_(ignoresLateHeart),
      channel_(device, timeoutMs),
      heartInterval_(usualInterval),
      heartAsked_(Clock::now() - usualInterval),
      worker_([this] { return step(); }, "PTZCommandThread") {}

int PTZCommandThread::open() {
    const auto& numbers = quenor::Settings::instance().ptzChannelCommands;
    if (numbers.size() != 4) return Result::NotSupported;
    commands_ = {{numbers[0], numbers[1], numbers[2]}, numbers[3]};
    if (const int result = openChannel()) return result;
    if (worker_.start()) return 0;
    channel_.close();
    return Result::NoThread;
}

int PTZCommandThread::openChannel() {
    return channel_.open(DataChannel::Kind::turningUnit, [this] {
        PTZChannelRequestCommand request;
        request.setCameraId(cameraId_);
        PTZChannelCloseCommand close;
        close.setCameraId(cameraId_);
        PTZChannelResponseCommand answer;
        const int result = channel_.request(commands_.channel, request, answer, close);
        const bool needsNoRequest = result == Result::NothingReceived ||
                                    result == Result::OtherCommand;  // some devices take operations without one
        return needsNoRequest ? 0 : result;
    });
}

void PTZCommandThread::close() {
    {
        std::unique_lock lock(mutex_);
        isEnding_ = true;
        waker_.wake();
        changed_.notify_all();
        if (worker_.isRunning()) changed_.wait_for(lock, goodbyeTime, [this] { return isIdle(); });
    }
    channel_.close();
    worker_.stop();
}

int PTZCommandThread::send(int operation, const std::string& text) {
    const bool isMovement = operation >= PTZOperation::stop && operation <= PTZOperation::rotateRightDown;
    return isMovement ? queue(text) : sendNow(text);
}

int PTZCommandThread::queue(const std::string& text) {
    const std::lock_guard guard(mutex_);
    const bool isStop = text == stopText;
    if (text == last_ || (heart_ != 0 && !isStop)) return heart_;  // a camera that moves is told to stop in any case
    last_ = text;
    stopWaits_ = isStop;
    if (!isStop) queue_.push_back(text);
    if (queue_.size() > longestQueue) queue_.pop_front();
    waker_.wake();
    return heart_;
}

int PTZCommandThread::sendNow(const std::string& text) {
    {
        std::unique_lock lock(mutex_);
        changed_.wait_for(lock, answerTime, [this] { return isEnding_ || isIdle(); });  // it must not overtake a stop
        last_ = text;
    }
    return tell(text);
}

int PTZCommandThread::ask(int operation, PTZOperation& answer) {
    const std::lock_guard turn(asking_);
    {
        const std::lock_guard guard(mutex_);
        asked_ = operation;
        askedResult_ = notYet;
    }
    if (const int result = sendNow(textOf(operation))) return result;
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, answerTime, [this] { return isEnding_ || askedResult_ != notYet; });
    if (isEnding_) return Result::NotOpen;
    const int result = std::exchange(askedResult_, 0);
    if (result == 0) answer = answer_;
    return result == notYet ? Result::NothingReceived : result;
}

/// The body of an operation: a result, the camera, the operation, a name, and which turning unit of the camera.
int PTZCommandThread::tell(const std::string& text) {
    constexpr std::int32_t noResult = 0, firstUnit = 1;
    const std::string body = quenor::ByteWriter()
                                 .write(noResult)
                                 .write(cameraId_)
                                 .writeCounted(text)
                                 .writeCounted({})
                                 .write(firstUnit)
                                 .bytes();
    return channel_.media()->tell(channel_.writeBytes(commands_.operation, body));
}

int PTZCommandThread::step() {
    if (!sendWaiting()) return 1;
    askWhetherItIsThere();
    waitForMore();
    hear();
    return 0;
}

/// False when nothing more is to come.
bool PTZCommandThread::sendWaiting() {
    std::unique_lock lock(mutex_);
    while (!queue_.empty() || stopWaits_) {
        std::string text(stopText);
        if (queue_.empty()) {
            stopWaits_ = false;
        } else {
            text.swap(queue_.front());
            queue_.pop_front();
        }
        isSending_ = true;
        lock.unlock();
        const int result = tell(text);
        lock.lock();
        isSending_ = false;
        if (result == 0) continue;
        heart_ = result;
        last_.clear();
    }
    changed_.notify_all();
    return !isEnding_;
}

void PTZCommandThread::askWhetherItIsThere() {
    const auto now = Clock::now();
    if (awaitsHeart_ && now >= heartAsked_ + answerTime) settleHeart(Result::NothingReceived);
    if (awaitsHeart_ || now < heartAsked_ + heartInterval_) return;
    heartAsked_ = now;
    awaitsHeart_ = true;
    if (const int result = tell(textOf(PTZOperation::getPosition))) settleHeart(result);
}

void PTZCommandThread::settleHeart(int result) {
    awaitsHeart_ = false;
    const bool isIgnored = result == Result::NothingReceived && ignoresLateHeart_;
    if (!isIgnored) heartInterval_ = result == 0 ? usualInterval : intervalAfterFailure;
    const std::lock_guard guard(mutex_);
    heart_ = isIgnored ? 0 : result;
}

void PTZCommandThread::waitForMore() {
    const auto next = heartAsked_ + (awaitsHeart_ ? answerTime : heartInterval_);
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(next - Clock::now());
    std::array<quenor::PollItem, 2> items;
    items[0].handle = waker_.handle();
    if (!isBroken_) items[1].handle = channel_.media()->getSocketHandle();
    quenor::pollItems(items, std::max(0, static_cast<int>(left.count())));
    waker_.reset();
}

void PTZCommandThread::hear() {
    if (isBroken_) return;
    int result = 0;
    for (std::string command; (result = channel_.media()->hear(command)) == 0;) take(command);
    if (result == Result::NothingReceived) return;
    isBroken_ = true;
    settleHeart(result);
}

void PTZCommandThread::take(const std::string& command) {
    int result = 0;
    PTZOperation operation;
    CommandHead head;
    if (!head.read(command)) return;
    if (head.commandId == commands_.operation) {
        quenor::ByteReader in(std::string_view(command).substr(CommandHead::length));
        std::int32_t code = 0, camera = 0;
        std::string text;
        const bool isRead =
            in.read(code) && in.read(camera) && in.readCounted(text) && (code != 0 || operation.parseText(text));
        result = !isRead ? Result::InvalidParameter : code == 0 ? 0 : resultOfRefusal(commands_.operation, code);
    } else {
        ResponseCommand response;
        if (response.read(command) != 0 || response.command != commands_.operation) return;
        result = response.resultOf(commands_.operation);
        if (result == 0) return settleHeart(0);  // it has heard an operation: it is there
    }
    const bool isHeart = awaitsHeart_ && (result != 0 || operation.getOperation() == PTZOperation::getPosition);
    if (isHeart) settleHeart(result);
    const std::lock_guard guard(mutex_);
    if (askedResult_ != notYet || (result == 0 && operation.getOperation() != asked_)) return;
    askedResult_ = result;
    answer_ = operation;
    changed_.notify_all();
}

}  // namespace vexcore
