#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/IAVConsumer.h"

namespace vexcore {

class VideoEncodeQuality;
class VideoInfo;

/// Keeps the stream of a camera that knows only one running on a thread of its own, and hands each frame to any number
/// of consumers. They belong to the application and may call anything here, close() too.
///
/// A window hears how the connection fares, as CameraConnection in IMessageListener.h names it; see
/// WindowPoster.h.
class VEXCORE_API RemoteAVManager {
public:
    /// The transfer protocol is 2 for TCP, 1 for RTP.
    RemoteAVManager(const DeviceInfo& device, int cameraId, int transferProtocol, const VideoEncodeQuality& quality);
    RemoteAVManager(const DeviceInfoEx& device, int cameraId, int transferProtocol, const VideoEncodeQuality& quality);
    ~RemoteAVManager();
    RemoteAVManager(const RemoteAVManager&) = delete;
    RemoteAVManager& operator=(const RemoteAVManager&) = delete;

    void setNotifyWindow(unsigned window, unsigned messageId, const void* parameter);
    /// How often it may connect in all, unless it connects again for ever; 0 means 3.
    void setTryConnectCount(unsigned count);
    /// Connects again for ever: at once when the stream breaks, then every ten seconds, or after up to a minute when
    /// the device refuses. A camera that sends nothing for three seconds is lost.
    void setAutoConnectFlag(bool on);
    /// Consumers get pieces of the transport stream in place of frames, with the time at which they came.
    void setReadTSFlag(bool on);
    /// Makes no difference.
    void setRecordFlag(bool on);

    /// Starts the thread; -11 (RunsAlready) while it runs.
    int open();
    void close();

    /// Sound comes and goes with the next frame, and also once it has connected again.
    int startAudio();
    int stopAudio();

    /// -8 (InvalidParameter) when another one has its id, -4 (NullPointer) for none.
    int addConsumer(IAVConsumer* consumer);
    IAVConsumer* findConsumer(int id);
    /// Gives it back, or null. It isn't called any more.
    IAVConsumer* removeConsumer(int id);
    void clearConsumer();

    // Of the running stream; -503 (NotOpen) without one.
    int getVideoInfo(VideoInfo& info);
    int getVideoSystem(int& system);
    int setCurrentFrameRate(unsigned rate);
    int getCurrentFrameRate(unsigned& rate);
    int setCurrentImageFormatId(unsigned id);
    int getCurrentImageFormatId(unsigned& id);
    int setCurrentConfirmBitRate(unsigned type, unsigned rate);
    int getCurrentConfirmBitRate(unsigned& type, unsigned& rate);
    int setCurrentQuant(unsigned quant);
    int getCurrentQuant(unsigned& quant);
    int setCurrentQuality(unsigned quality);
    int getCurrentQuality(unsigned& quality);
    int setCurrentIFrameInterval(unsigned interval);
    int getCurrentIFrameInterval(unsigned& interval);
    /// As the last picture said.
    int getCurrentBitRate();

private:
    struct Session;
    std::shared_ptr<Session> session_;
};

}  // namespace vexcore
