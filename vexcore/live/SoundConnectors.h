#pragma once

#include "vexcore/live/DataChannel.h"
#include "vexcore/live/FrameSource.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// What a device's microphone hears. It is opened once.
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

/// What a device's loudspeaker plays. It is opened once.
class InterPhoneTCPConnector {
public:
    InterPhoneTCPConnector(const DeviceInfoEx& device, int encodeType);

    int open();
    void close() { channel_.close(); }
    /// A frame for which there is no room on the connection is passed over; -210 when that happens too often.
    int write(const AVData& frame);

private:
    DataChannel channel_;
    const int encodeType_;
    std::uint32_t sent_ = 0;
    int timeouts_ = 0;
};

}  // namespace vexcore
