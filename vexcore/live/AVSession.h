#pragma once

#include <atomic>
#include <mutex>

#include "base/thread/ListenerSlot.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/RemoteCamera3.h"
#include "vexcore/live/AVConsumerList.h"
#include "vexcore/live/SoundSwitch.h"
#include "vexcore/live/StreamKeeper.h"

namespace vexcore {

/// Keeps a camera's stream running for any number of consumers, and tells how the connection fares. RemoteAVManager
/// and RemoteAVManager2 have one each.
class AVSession : public StreamKeeper {
public:
    /// After so many microseconds without a frame it connects anew.
    AVSession(const DeviceInfoEx& device, int cameraId, std::int64_t longestSilence)
        : device_(device), cameraId_(cameraId), longestSilence_(longestSilence) {}

    AVConsumerList consumers;
    quenor::ListenerSlot<IMessageListener> messages;
    SoundSwitch sound;

    void setNotifyWindow(unsigned window, unsigned messageId, const void* parameter);
    void setTryConnectCount(unsigned count) { mostTries_ = count == 0 ? defaultTries : count; }
    void setAutoConnectFlag(bool on) { connectsAgain_ = on; }

    /// What is known about the last picture.
    int ofPicture(int (AVDescription::*getter)() const) const;
    /// What came of the last try to connect.
    int getErrorNo() const { return error_; }

protected:
    virtual int openCamera() = 0;
    virtual void closeCamera() = 0;
    /// The bytes are lent until the next one.
    virtual int read(AVFrameData& frame) = 0;
    virtual int turnAudio(bool on) = 0;

private:
    static constexpr unsigned defaultTries = 3;

    void begin() override;
    int connect() override;
    int pass() override;
    void disconnect() override;
    std::int64_t pauseAfter(bool wasConnected, int code) override;
    void report(int state);

    const DeviceInfoEx device_;
    const int cameraId_;
    const std::int64_t longestSilence_;

    std::atomic<unsigned> mostTries_{defaultTries};
    std::atomic<bool> connectsAgain_{false};
    std::atomic<int> error_{0};

    mutable std::mutex mutex_;  // for moments
    AVFrameData picture_;       // without its bytes
    unsigned window_ = 0;
    unsigned messageId_ = 0;
    const void* parameter_ = nullptr;

    // the thread's alone
    AVFrameData frame_;
    unsigned triesLeft_ = 0;
    int lastState_ = 0;
    std::int64_t lastFrameAt_ = 0;
};

}  // namespace vexcore
