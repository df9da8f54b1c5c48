#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;

/// One stream of a camera, live. Whoever wants frames reads them in a loop; each read waits half a second at most and
/// gives -213 (NothingReceived) when there was no frame to hand out: read again. So it is with -6 (WrongEnvironment),
/// for a picture that a stream of the wanted form can't hold. Any other code ends the stream: close it, and open it
/// anew.
///
/// One thread reads at a time, others may steer the camera meanwhile. Any may close it; whoever reads then gets -503
/// (NotOpen). The reads whose names end in Ex lend their bytes, until the next read; the others copy them into the
/// frame's own buffer and give -2 (NoRoom) when it is too small.
class VEXCORE_API RemoteCamera2 {
public:
    RemoteCamera2();
    RemoteCamera2(const DeviceInfoEx& device, int cameraId, int streamId);
    ~RemoteCamera2();
    RemoteCamera2(const RemoteCamera2&) = delete;
    RemoteCamera2& operator=(const RemoteCamera2&) = delete;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfoEx& device);
    /// How long the device may take to answer, in milliseconds.
    void setTimeout(int milliseconds);
    void setCameraId(int cameraId);
    void setDefaultStreamId(int streamId);
    /// Makes no difference: it is TCP unless the stream comes from a group.
    void setTransferProtocol(int /*protocol*/) {}
    void setSocketBufSize(int bytes);
    /// Watches the stream that the device sends to a group, once for all who watch. It can't be paused or changed then.
    void setMulticastFlag(bool on);
    bool getMulticastFlag() const;

    /// -8 (InvalidParameter) without a camera or a stream, -505 (Busy) when it is open.
    int open();
    void close();

    /// One frame of video or sound. The first one is a key frame.
    int read(AVFrameData& frame);
    /// With noWait only what has arrived counts. Without allowReceive too, the socket is left alone after it was found
    /// empty.
    ///
    /// Whoever waits on the socket himself reads with (true, true) first, or never sees what has come, and then with
    /// (true, false) until -213 (NothingReceived).
    int readEx(AVFrameData& frame, bool noWait, bool allowReceive);
    /// One frame as a piece of a transport stream: written one after another, the pieces are a file that players open.
    int readTS(AVFrameData& frame);
    int readTSEx(AVFrameData& frame);
    /// As a piece of a program stream. Of sound, it holds G.711 A-law and G.723.1 alone; other sound is left out.
    int readPS(AVFrameData& frame);
    int readPSEx(AVFrameData& frame);

    int pause();
    int resume();
    int keepAlive();
    int stopPFrame();
    int resumePFrame();
    int startAudio();
    int stopAudio();
    int startIntelligenceAnalyse();
    int stopIntelligenceAnalyse();
    int setCurrentStreamId(int streamId);
    int getCurrentStreamId(int& streamId);
    int makeKeyFrame();
    /// Becomes readable when the device has sent something. Read until there is nothing left before waiting again. See
    /// readEx().
    int getSocketHandle(unsigned& handle);

private:
    friend class RemoteAVManager2;
    friend class RemoteCamera3;
    /// Not allowed, it closes and stays closed.
    void allow(bool on);

    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
