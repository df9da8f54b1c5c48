#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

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

    int push(const AVData& frame);
    /// Bytes that have come since the last call.
    std::int64_t takeReceived() { return received_.exchange(0); }

    /// Whether its policy asks for sound. Whoever connects to it looks from time to time.
    void wantAudio(bool on) { wantsAudio_ = on; }
    bool wantsAudio() const { return wantsAudio_; }
    /// How it is connected: 0, or the code for which it isn't.
    void setConnection(int code);
    /// The id by which the device calls itself; empty when it's the camera's. Told when it's a new one.
    void setOtherDevice(const std::string& id);
    /// The connection's code when it isn't 0, else how the recording fares.
    int state() const;

    /// Changes the reasons and records accordingly, from the next frame on. In so many microseconds they may change by
    /// themselves.
    std::int64_t update(const std::function<void(RecordReasons&)>& change);
    bool isRecording() const;
    /// For good, whoever still has it.
    void close();

private:
    const RecordInfo info_;
    RecordNotices& notices_;
    std::atomic<std::int64_t> received_{0};
    std::atomic<int> connection_{0};
    std::atomic<bool> wantsAudio_{false};
    std::string otherDevice_;  // of the thread that connects

    mutable std::mutex mutex_;  // for moments; whoever changes the reasons first is followed first
    bool isClosed_ = false;
    RecordReasons reasons_;
    std::vector<RecordReason> followed_;
    bool isLocked_ = false;
    int secondsBefore_ = 0;
    RecordService service_;
};

}  // namespace vexcore
