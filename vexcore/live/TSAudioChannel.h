#pragma once

#include "vexcore/AudioInfo.h"
#include "vexcore/live/DataChannel.h"
#include "vexcore/live/RtpChannel.h"
#include "vexcore/live/TransferProtocol.h"

namespace vexcore {

/// Sound of devices whose cameras know only one stream, over the connection that asked for it or over RTP. It is opened
/// once; any thread may close it.
class TSAudioChannel {
public:
    /// By the command that asks; the next two numbers answer it and end the sound.
    enum class Way { fromDevice = 304, toDevice = 307 };

    static constexpr std::uint32_t clockRate = 8000;  ///< of RTP

    TSAudioChannel(const DeviceInfoEx& device, int cameraId, Way way, TransferProtocol protocol);

    int open();
    void close();

    // Once it is open.

    DataChannel& channel() { return channel_; }
    DeviceConnection& connection() { return *channel_.media(); }
    void nameSource(AVDescription& frame) const { channel_.nameSource(frame, cameraId_); }
    RtpChannel& rtp() { return rtp_; }
    /// How the device codes its sound, or wants to have it.
    const AudioInfo& getAudioInfo() const { return audio_; }

private:
    int request();

    const DeviceInfoEx device_;
    const int cameraId_;
    const int command_;
    const TransferProtocol protocol_;
    DataChannel channel_;
    RtpChannel rtp_;
    AudioInfo audio_;
};

}  // namespace vexcore
