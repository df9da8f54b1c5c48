#pragma once

#include "vexcore/live/FrameSource.h"
#include "vexcore/live/TSAudioChannel.h"
#include "vexcore/live/TSFramePacker.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// What the microphone of a first-generation device hears. It is opened once; any thread may close it.
class TSAudioConnector : public FrameSource {
public:
    virtual int open() = 0;
    virtual void close() = 0;
    /// Once it is open.
    virtual const AudioInfo& getAudioInfo() const = 0;
};

/// Over the connection that asked for it.
class TSAudioTCPConnector : public TSAudioConnector {
public:
    TSAudioTCPConnector(const DeviceInfoEx& device, int cameraId);

    int open() override { return channel_.open(); }
    void close() override { channel_.close(); }
    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;
    const AudioInfo& getAudioInfo() const override { return channel_.getAudioInfo(); }

private:
    TSAudioChannel channel_;
    const int cameraId_;
    MediaPacketReader packets_;
};

/// What its loudspeaker plays, as pieces of a transport stream. It is opened once; any thread may close it.
class TSAudioTransfer {
public:
    virtual ~TSAudioTransfer() = default;

    virtual int open() = 0;
    virtual void close() = 0;
    /// One frame or such a piece. What finds no room is passed over; -210 once that happens too often.
    virtual int write(AVData& frame) = 0;
};

class TSAudioTCPTransfer : public TSAudioTransfer {
public:
    explicit TSAudioTCPTransfer(const DeviceInfoEx& device);

    int open() override { return channel_.open(); }
    void close() override { channel_.close(); }
    int write(AVData& frame) override;

private:
    TSAudioChannel channel_;
    TSFramePacker packer_;
    std::uint32_t sent_ = 0;
    std::string unsent_;  // of the packet under way
    int refusals_ = 0;    // in a row, for want of room
};

}  // namespace vexcore
