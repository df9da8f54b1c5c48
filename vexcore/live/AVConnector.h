#pragma once

#include <memory>
#include <mutex>

#include "vexcore/AudioInfo.h"
#include "vexcore/VideoEncodeQuality.h"
#include "vexcore/VideoInfo.h"
#include "vexcore/live/DataChannel.h"
#include "vexcore/live/FrameSource.h"
#include "vexcore/live/RtpChannel.h"
#include "vexcore/live/SilenceWatch.h"
#include "vexcore/live/TransferProtocol.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

/// The stream of a camera that knows only one, for RemoteCamera; numbered ones have AVDataConnector. It is opened once.
/// One thread reads, another one may steer it meanwhile, and any may close it.
class AVConnector : public FrameSource {
public:
    /// By RTP, or over the connection that asks for the stream.
    AVConnector(const DeviceInfoEx& device, int cameraId, const VideoEncodeQuality& quality, TransferProtocol protocol);

    int open(DataChannel::Wish wish);
    void close();

    int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) override;

    int startAudio();
    int stopAudio();
    int makeKeyFrame();

    /// Whether the bit rate is the one that pictures tell, as by RTP, or the one that was set.
    bool followsBitRate() const { return rtp_ != nullptr; }
    VideoEncodeQuality getQuality() const;
    /// Has the device encode the running stream in another way.
    int setQuality(const VideoEncodeQuality& quality);
    VideoInfo getVideoInfo() const;
    AudioInfo getAudioInfo() const;

private:
    int request();
    int requestByRtp();
    int ask(Exchange& device, quenor::Endpoint& place);
    int askForSound(Exchange& device);
    void complete(AVData& frame);

    const DeviceInfoEx device_;
    const int cameraId_;
    DataChannel channel_;
    const std::unique_ptr<RtpChannel> rtp_;  // null for a stream over the connection
    SilenceWatch silence_{channel_};         // the reading thread's alone
    MediaPacketReader packets_;              // the reading thread's alone
    int consumerId_ = 0;
    bool hasAudio_ = false;

    mutable std::mutex mutex_;  // for moments
    VideoEncodeQuality quality_;
    VideoInfo video_;
    AudioInfo audio_;
};

}  // namespace vexcore
