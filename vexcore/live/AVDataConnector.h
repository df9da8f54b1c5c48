#pragma once

#include <atomic>

#include "vexcore/live/DataChannel.h"
#include "vexcore/live/FrameSource.h"

namespace vexcore {

/// One of a camera's numbered streams, for RemoteCamera2, however it comes; a camera that knows only one has
/// AVConnector. It is opened once. One thread reads, others may steer it meanwhile, and any may close it.
class AVDataConnector : public FrameSource {
public:
    AVDataConnector(const DeviceInfoEx& device, int cameraId, int streamId, int timeoutMs)
        : channel_(device, timeoutMs), cameraId_(cameraId), streamId_(streamId) {}

    virtual int open(DataChannel::Wish wish) = 0;
    virtual void close() { channel_.close(); }
    /// For whoever waits on it himself; negative without one.
    virtual int getSocketHandle() const = 0;

    enum class Control { keepAlive = 1, pause = 2, resume = 3, stopPFrame = 4, resumePFrame = 5 };
    virtual int control(Control type) = 0;
    virtual int startIntelligenceAnalyse() = 0;
    virtual int stopIntelligenceAnalyse() = 0;
    virtual int setCurrentStreamId(int streamId) = 0;
    int getCurrentStreamId() const { return streamId_; }
    int startAudio();
    int stopAudio();
    int makeKeyFrame();

protected:
    /// Asks for the stream, and for its end when the channel closes. `place` is where the device says that it comes.
    int request(int streamFormat, quenor::Endpoint& place);

    DataChannel channel_;
    const int cameraId_;
    std::atomic<int> streamId_;
    std::atomic<int> consumerId_{0};

private:
    bool hasAudio_ = false;
};

}  // namespace vexcore
