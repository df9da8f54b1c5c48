/*
 * Joins an audio channel that is asked for sound from the device with two ways to read it. The
 * base class owns the channel and opens and closes it; the derived classes choose the protocol and
 * implement read. open has to succeed before frames are read or the audio format is asked for.
 */
#pragma once

#include "vexcore/live/FrameSource.h"
#include "vexcore/live/SilenceWatch.h"
#include "vexcore/live/TSAudioChannel.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// What a device's microphone hears, for RemoteMicrophone; RemoteMicrophone2 has MicrophoneTCPConnector. It is opened
/// once; any thread may close it.
class TSAudioConnector : public FrameSource {
public:
    TSAudioConnector(const DeviceInfoEx& device, int cameraId, TransferProtocol protocol)
        : channel_(device, cameraId, TSAudioChannel::Way::fromDevice, protocol) {}

    int open() { return channel_.open(); }
    void close() { channel_.close(); }
    const AudioInfo& getAudioInfo() const { return channel_.getAudioInfo(); }

protected:
    // Protected, as each read needs the transport beneath it: the connection or the RTP channel.
    TSAudioChannel channel_;
};

class TSAudioTCPConnector : public TSAudioConnector {
public:
    TSAudioTCPConnector(const DeviceInfoEx& device, int cameraId);
    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;

private:
    MediaPacketReader packets_;
};

class TSAudioRTPConnector : public TSAudioConnector {
public:
    TSAudioRTPConnector(const DeviceInfoEx& device, int cameraId)
        : TSAudioConnector(device, cameraId, TransferProtocol::rtp) {}
    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;

private:
    // Keeps a reference into channel_, which is valid throughout because a base's members are
    // built before those of the derived class and destroyed after them.
    SilenceWatch silence_{channel_.channel()};
};

}  // namespace vexcore
