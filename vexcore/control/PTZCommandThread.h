#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>

#include "base/thread/GThread.h"
#include "platform/PollWaker.h"
#include "vexcore/domain/PTZOperation.h"
#include "vexcore/live/DataChannel.h"

namespace vexcore {

/// Operations on their way to one camera. Movements wait in a short queue, so that nobody waits for the device while a
/// joystick is moved; a stop goes out behind them, unless the camera is to move on. It is opened once, and any thread
/// may close it.
class PTZCommandThread {
public:
    PTZCommandThread(const DeviceInfoEx& device, int cameraId, bool ignoresLateHeart);
    ~PTZCommandThread() { close(); }

    /// Result::NotSupported while nobody has told the numbers of the device's commands.
    int open();
    /// What waits goes out before, if the device takes it.
    void close();

    /// Movements and stop are queued. They give what was wrong when the device was last asked whether it is there.
    int send(int operation, const std::string& text);
    /// Sends an operation that the device answers with one of the same code; Result::InvalidParameter for an answer
    /// that is none.
    int ask(int operation, PTZOperation& answer);

private:
    using Clock = std::chrono::steady_clock;
    static constexpr int notYet = 1;

    struct Commands {
        DataChannel::Commands channel;
        int operation = 0;
    };

    int openChannel();
    int queue(const std::string& text);
    int sendNow(const std::string& text);
    int tell(const std::string& text);
    bool isIdle() const { return queue_.empty() && !stopWaits_ && !isSending_; }

    // of the worker
    int step();
    bool sendWaiting();
    void askWhetherItIsThere();
    void settleHeart(int result);
    void waitForMore();
    void hear();
    void take(const std::string& command);

    const int cameraId_;
    const bool ignoresLateHeart_;
    Commands commands_;
    DataChannel channel_;
    quenor::PollWaker waker_;  // of the worker

    std::mutex asking_;  // a turn; close() needs none
    std::mutex mutex_;   // of all that follows, for moments
    std::condition_variable changed_;
    std::deque<std::string> queue_;
    std::string last_;  // a repetition of it says nothing new
    bool stopWaits_ = false;
    bool isSending_ = false;
    bool isEnding_ = false;
    int heart_ = 0;  // the last result
    int asked_ = 0;
    int askedResult_ = 0;
    PTZOperation answer_;

    // of the worker alone
    std::chrono::seconds heartInterval_;
    Clock::time_point heartAsked_;
    bool awaitsHeart_ = false;
    bool isBroken_ = false;

    quenor::GThread worker_;
};

}  // namespace vexcore
