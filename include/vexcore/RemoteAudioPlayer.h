#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;

/// Speaks through the loudspeaker of a device whose cameras know only one stream, in G.723.1. One thread writes at a
/// time; any may close it. A frame has to say what it is, as RemoteAudioPlayer2.h shows.
class VEXCORE_API RemoteAudioPlayer {
public:
    RemoteAudioPlayer();
    explicit RemoteAudioPlayer(const DeviceInfo& device);
    explicit RemoteAudioPlayer(const DeviceInfoEx& device);
    ~RemoteAudioPlayer();
    RemoteAudioPlayer(const RemoteAudioPlayer&) = delete;
    RemoteAudioPlayer& operator=(const RemoteAudioPlayer&) = delete;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfo& device);
    void setDeviceInfo(const DeviceInfoEx& device);
    /// 2 TCP, which it is at first, 4 RTP.
    void setTransferProtocol(int protocol);

    /// -505 (Busy) when it is open, -217 (UnknownProtocol) for another protocol.
    int open();
    void close();

    /// -7 (WrongFormat) for a frame that isn't said to be such sound. What finds no room on the connection is passed
    /// over, since sound can't wait.
    int write(AVFrameData& frame);
    /// As write(), for a frame that is packed into a transport stream already.
    int writeTS(AVFrameData& frame);

private:
    int write(AVFrameData& frame, int format);

    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
