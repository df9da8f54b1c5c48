#pragma once

#include <atomic>

#include "vexcore/live/DataChannel.h"
#include "vexcore/live/FrameSource.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// One stream of a camera over a connection of its own. It is opened once. One thread reads, others may steer it
/// meanwhile, and any may close it.
class UnicastAVDataConnector : public FrameSource {
public:
    UnicastAVDataConnector(const DeviceInfoEx& device, int cameraId, int streamId, int timeoutMs);

    int open(int socketBufferSize);
    void close() { channel_.close(); }

    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;

    enum class Control { keepAlive = 1, pause = 2, resume = 3, stopPFrame = 4, resumePFrame = 5 };
    int control(Control type);
    int startAudio();
    int stopAudio();
    int startIntelligenceAnalyse();
    int stopIntelligenceAnalyse();
    int setCurrentStreamId(int streamId);
    int getCurrentStreamId() const { return streamId_; }
    int makeKeyFrame();
    int getSocketHandle() const { return channel_.media()->getSocketHandle(); }

private:
    int request();

    DataChannel channel_;
    const int cameraId_;
    std::atomic<int> streamId_;
    std::atomic<int> consumerId_{0};
    bool hasAudio_ = false;
    bool isAnalysing_ = false;

    // the reading thread's alone
    MediaPacketReader packets_;
    bool isDrained_ = false;
};

}  // namespace vexcore
