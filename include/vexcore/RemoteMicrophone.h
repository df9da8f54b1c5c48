#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;
class AudioInfo;

/// What a device whose cameras know only one stream hears through its microphone, live. Each read waits half a second
/// at most and gives -213 (NothingReceived) when there was nothing to hand out: read again. Any other code ends the
/// stream.
///
/// One thread reads at a time; any may close it, and whoever reads then gets -503 (NotOpen). The reads copy into the
/// frame's own buffer and give -2 (NoRoom) when it is too small.
class VEXCORE_API RemoteMicrophone {
public:
    RemoteMicrophone();
    RemoteMicrophone(const DeviceInfo& device, int cameraId);
    RemoteMicrophone(const DeviceInfoEx& device, int cameraId);
    ~RemoteMicrophone();
    RemoteMicrophone(const RemoteMicrophone&) = delete;
    RemoteMicrophone& operator=(const RemoteMicrophone&) = delete;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfo& device);
    void setDeviceInfo(const DeviceInfoEx& device);
    void setCameraID(int cameraId);
    /// 2 TCP, which it is at first, 1 RTP.
    void setTransferProtocol(int protocol);

    /// -8 (InvalidParameter) without a camera, -505 (Busy) when it is open, -217 (UnknownProtocol) for another
    /// protocol.
    int open();
    void close();

    int read(AVFrameData& frame);
    /// As read(), as a piece of a transport stream.
    int readTS(AVFrameData& frame);
    /// How the device codes its sound; -503 (NotOpen) when it isn't open.
    int getAudioInfo(AudioInfo& info);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
