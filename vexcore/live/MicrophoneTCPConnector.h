#pragma once

#include "vexcore/live/DataChannel.h"
#include "vexcore/live/FrameSource.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// What a device's microphone hears, for RemoteMicrophone2. It is opened once.
class MicrophoneTCPConnector : public FrameSource {
public:
    MicrophoneTCPConnector(const DeviceInfoEx& device, int cameraId, int encodeType);

    int open();
    void close() { channel_.close(); }
    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;

private:
    DataChannel channel_;
    const int cameraId_;
    const int encodeType_;
    MediaPacketReader packets_;
};

}  // namespace vexcore
