#pragma once

#include "vexcore/live/AVDataConnector.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// The stream comes over a connection of its own.
class UnicastAVDataConnector : public AVDataConnector {
public:
    UnicastAVDataConnector(const DeviceInfoEx& device, int cameraId, int streamId, int timeoutMs, int socketBufferSize)
        : AVDataConnector(device, cameraId, streamId, timeoutMs), socketBufferSize_(socketBufferSize) {}

    int open(DataChannel::Wish wish) override;
    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;
    int getSocketHandle() const override { return channel_.media()->getSocketHandle(); }

    int control(Control type) override;
    int startIntelligenceAnalyse() override;
    int stopIntelligenceAnalyse() override;
    int setCurrentStreamId(int streamId) override;

private:
    const int socketBufferSize_;
    bool isAnalysing_ = false;

    // the reading thread's alone
    MediaPacketReader packets_;
    bool isDrained_ = false;
};

}  // namespace vexcore
