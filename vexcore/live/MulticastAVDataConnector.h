#pragma once

#include <string>

#include "platform/Thread.h"
#include "platform/ThreadWaker.h"
#include "vexcore/Results.h"
#include "vexcore/live/AVDataConnector.h"
#include "vexcore/live/RtpChannel.h"
#include "vexcore/live/SilenceWatch.h"

namespace vexcore {

/// The stream that a device sends to a group once for all who watch it. Nobody can pause or change it for himself.
class MulticastAVDataConnector : public AVDataConnector {
public:
    MulticastAVDataConnector(const DeviceInfoEx& device, int cameraId, int streamId);
    ~MulticastAVDataConnector() override { close(); }

    int open(DataChannel::Wish wish) override;
    void close() override;
    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;
    int getSocketHandle() const override { return group_.session().getHandle(); }

    int control(Control) override { return 0; }
    int startIntelligenceAnalyse() override { return 0; }
    int stopIntelligenceAnalyse() override { return 0; }
    int setCurrentStreamId(int) override { return Result::NotSupported; }

private:
    bool isOurs(const AVPacketHead& head, const AVData& frame) const;
    int join();
    void keepAlive();

    const DeviceInfoEx device_;
    RtpChannel group_;
    std::int64_t lastOurs_ = 0;  // when a frame came; the reading thread's alone, as is the next one
    SilenceWatch silence_{channel_};

    std::mutex keeping_;  // a turn to end the thread
    std::atomic<bool> isClosed_{false};
    quenor::ThreadWaker waker_;
    quenor::Thread keeper_;
};

}  // namespace vexcore
