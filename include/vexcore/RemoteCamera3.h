#pragma once

#include <memory>
#include <string>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/IMessageListener.h"

namespace vexcore {

class AVFrameData;

/// An application derives from this to get the frames that a camera pushes.
class VEXCORE_API IAVDataListener {
public:
    virtual ~IAVDataListener() = default;

    /// The frame is valid during the call. Anything but 0 ends the stream.
    virtual int onAVData(const AVFrameData* frame) = 0;
};

/// A camera's stream that is pushed: a thread of its own connects, reads and calls the listeners. They belong to the
/// application and may call anything here, close() too. When a listener has been replaced, none of its calls is running
/// any more.
class VEXCORE_API RemoteCamera3 {
public:
    RemoteCamera3();
    RemoteCamera3(const DeviceInfoEx& device, int cameraId, int streamId);
    ~RemoteCamera3();
    RemoteCamera3(const RemoteCamera3&) = delete;
    RemoteCamera3& operator=(const RemoteCamera3&) = delete;

    /// Connects anew whenever the stream breaks or doesn't come about: at once, then each second, or after up to a
    /// minute when the device refuses. So it does when nothing has come for 90 seconds and the stream isn't paused; the
    /// message listener hears -213 (NothingReceived) then.
    void setAutoConnectFlag(bool on);
    // Another device or address, camera or stream counts when it connects the next time. A stream that runs goes on as
    // it is; setCurrentStreamId() changes that one, too.
    void setDeviceInfo(const DeviceInfoEx& device);
    void setCameraId(int cameraId);
    void setDefaultStreamId(int streamId);
    /// Makes no difference: it is TCP unless the stream comes from a group.
    void setTransferProtocol(int /*protocol*/) {}
    /// Watches the stream that the device sends to a group, once for all who watch.
    void setMulticastFlag(bool on);
    bool getMulticastFlag() const;
    /// 1 single frames, 2 a transport stream, 4 a program stream. Of pictures that such a stream can't hold, the
    /// message listener hears -6 (WrongEnvironment) once, and none comes.
    void setStreamFormat(int format);
    void setAVDataListener(IAVDataListener* listener);
    void setMessageListener(IMessageListener* listener);

    /// Starts the thread; the message listener hears how it goes. -11 (RunsAlready) while it runs. Within a listener's
    /// call it still does after close(), so open it anew from elsewhere.
    int open();
    void close();

    // Of the running stream; -503 (NotOpen) until the message listener has heard 0.
    int pause();
    int resume();
    int keepAlive();
    /// -503 (NotOpen) until the camera is connected, so not right after open(): the message listener hears 0 then. When
    /// it connects again, pictures don't wait for the sound.
    int startAudio();
    int stopAudio();
    int setCurrentStreamId(int streamId);
    int getCurrentStreamId(int& streamId);
    int makeKeyFrame();

private:
    friend class ManualRecorder;
    friend class Recorder;
    bool isRunning() const;
    /// Any time. Pictures come whether or not the camera has sound to give.
    void wantAudio(bool on);
    /// Lives as long as the listeners can be called, even when this object ends within one of their calls.
    void keep(std::shared_ptr<void> companion);
    /// By which the device calls itself; empty when it's the one that we know.
    std::string getOtherDeviceId() const;

    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace vexcore
