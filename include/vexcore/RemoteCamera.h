#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;
class AudioInfo;
class VideoInfo;

/// A camera that knows only one stream, live: it also takes settings for its encoder, and keeps them while the stream
/// runs. Whoever wants frames reads them in a loop; each read waits half a second at most and gives -213
/// (NothingReceived) when there was no frame to hand out: read again. Any other code ends the stream.
///
/// One thread reads at a time, others may steer the camera meanwhile. Any may close it; whoever reads then gets -503
/// (NotOpen).
class VEXCORE_API RemoteCamera {
public:
    RemoteCamera();
    RemoteCamera(const DeviceInfo& device, int cameraId);
    RemoteCamera(const DeviceInfoEx& device, int cameraId);
    ~RemoteCamera();
    RemoteCamera(const RemoteCamera&) = delete;
    RemoteCamera& operator=(const RemoteCamera&) = delete;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfo& device);
    void setDeviceInfo(const DeviceInfoEx& device);
    void setCameraID(int cameraId);
    /// 1 by RTP, 2 over the connection that asks.
    void setTransferProtocol(int protocol);
    void setDefaultImageFormatId(int id);
    void setDefaultFrameRate(int rate);
    void setDefaultBitRate(int type, int rate);
    void setDefaultQuality(int quality);
    void setDefaultIFrameInterval(int interval);

    /// -8 (InvalidParameter) without a camera, -505 (Busy) when it is open, -217 (UnknownProtocol) for a protocol that
    /// isn't there.
    int open();
    void close();

    /// One frame, copied into the frame's own buffer; -2 (NoRoom) when that is too small. The first one is a key frame.
    int read(AVFrameData& frame);
    /// A piece of the transport stream that the camera sends; -6 (WrongEnvironment) from cameras that send none.
    int readTS(AVFrameData& frame);

    int startAudio();
    int stopAudio();
    int makeKeyFrame();
    int getVideoInfo(VideoInfo& info);
    int getAudioInfo(AudioInfo& info);
    int getVideoSystem(int& system);

    // Of the running stream.
    int setCurrentFrameRate(int rate);
    int getCurrentFrameRate(int& rate);
    int setCurrentImageFormatId(int id);
    int getCurrentImageFormatId(int& id);
    int setCurrentConfirmBitRate(int type, int rate);
    int getCurrentConfirmBitRate(int& type, int& rate);
    int setCurrentQuant(int quant);
    int getCurrentQuant(int& quant);
    int setCurrentQuality(int quality);
    int getCurrentQuality(int& quality);
    int setCurrentIFrameInterval(int interval);
    int getCurrentIFrameInterval(int& interval);

private:
    friend class RemoteAVManager;
    /// Not allowed, it closes and stays closed.
    void allow(bool on);
    /// As the other reads, with the bytes lent until the next one.
    int readEx(AVFrameData& frame, bool asTransportStream);

    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
