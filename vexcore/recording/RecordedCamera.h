#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "platform/Clock.h"
#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/recording/RecordReasons.h"
#include "vexcore/recording/RecordService.h"

namespace vexcore {

/// A camera with the reasons to record it, and the service that follows them.
class RecordedCamera {
public:
    RecordedCamera(const RecordInfo& camera, RecordDirectories& directories, RecordThreads& threads,
                   RecordNotices& notices, std::size_t memory)
        : info_(camera), notices_(notices), service_(camera, directories, threads, notices, memory) {}

    /// With the address that it was opened with.
    const RecordInfo& info() const { return info_; }
    RecordService& service() { return service_; }

    /// An AVData or an AVDataEX. -1 when it is closed, else what the queue says.
    template <class Frame>
    int push(const Frame& frame) {
        if (isClosed_) return TSFrameQueue::Useless;
        received_ += frame.getDataLength();
        return service_.push(frame);
    }
    /// Measures how many bytes a second have come since the last time. One thread does.
    int measure();
    /// As it was measured last.
    int speed() const { return speed_; }

    /// Whether its policy asks for sound. Whoever connects to it looks from time to time.
    void wantAudio(bool on) { wantsAudio_ = on; }
    bool wantsAudio() const { return wantsAudio_; }
    /// The device has another address, which is part of its recordings' names.
    void setAddress(const std::string& ip);
    /// How it is connected: 0, or the code for which it isn't.
    void setConnection(int code);
    /// The id by which the device calls itself; empty when it's the camera's. Told when it's a new one.
    void setOtherDevice(const std::string& id);
    /// The connection's code when it isn't 0, else how the recording fares.
    int state() const;

    /// What is asked of whoever has its frames.
    struct Demand {
        int number = 0;  // of those that were made; 0: its frames come by themselves
        DeviceBaseInfo device;
        int streamId = 0;
        bool isRecorded = false;
        bool isAwaited = false;  // it has to be there before something happens
    };
    void demand(const DeviceBaseInfo& device, int streamId);
    Demand getDemand() const;

    /// Changes the reasons and records accordingly, from the next frame on. In so many microseconds they may change by
    /// themselves.
    std::int64_t update(const std::function<void(RecordReasons&)>& change);
    bool isRecording() const;
    /// For good, whoever still has it.
    void close();
    bool isClosed() const { return isClosed_; }

private:
    const RecordInfo info_;
    RecordNotices& notices_;
    std::atomic<std::int64_t> received_{0};
    std::int64_t lastMeasure_ = quenor::Clock::steady();
    std::atomic<int> speed_{0};
    std::atomic<int> connection_{0};
    std::atomic<bool> isClosed_{false};
    std::atomic<bool> wantsAudio_{false};
    std::string otherDevice_;  // of the thread that connects

    mutable std::mutex mutex_;  // for moments; whoever changes the reasons first is followed first
    Demand demand_;
    RecordReasons reasons_;
    std::vector<RecordReason> followed_;
    bool isLocked_ = false;
    int secondsBefore_ = 0;
    RecordService service_;
};

}  // namespace vexcore
