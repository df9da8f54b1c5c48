#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/IAVConsumer.h"
#include "vexcore/IMessageListener.h"

namespace vexcore {

/// Keeps one stream of a camera running on a thread of its own, and hands each frame to any number of consumers. They
/// and the listener belong to the application and may call anything here, close() too.
///
/// The listener, or a window (see WindowPoster.h), hears how the connection fares, as CameraConnection names it.
///
/// open() returns at once. close(), startAudio(), stopAudio() and setCurrentStreamId() wait for the device, which may
/// take seconds; the other calls ask it nothing.
class VEXCORE_API RemoteAVManager2 {
public:
    /// The transfer protocol makes no difference: it is TCP.
    RemoteAVManager2(const DeviceInfoEx& device, int cameraId, int streamId, int transferProtocol);
    ~RemoteAVManager2();
    RemoteAVManager2(const RemoteAVManager2&) = delete;
    RemoteAVManager2& operator=(const RemoteAVManager2&) = delete;

    void setNotifyWindow(unsigned window, unsigned messageId, const void* parameter);
    void setMessageListener(IMessageListener* listener);
    /// How often it may connect in all, unless it connects again for ever; 0 means 3.
    void setTryConnectCount(unsigned count);
    /// Connects again for ever: at once when the stream breaks, then every ten seconds, or after up to a minute when
    /// the device refuses. A camera that sends nothing for 90 seconds is lost.
    void setAutoConnectFlag(bool on);

    /// Starts the thread; -11 (RunsAlready) while it runs.
    int open();
    void close();

    /// At once, or as soon as it is connected; also once it has connected again.
    int startAudio();
    int stopAudio();

    int setCurrentStreamId(int streamId);
    int getCurrentStreamId(int& streamId);

    // As the last picture said.
    int getPictureSize(int& width, int& height);
    int getCurrentBitRate();
    int getCurrentFrameRate(int& rate);
    int getCurrentEncodeType(int& type);
    /// What came of the last try to connect.
    int getErrorNo();

    /// -8 (InvalidParameter) when another one has its id, -4 (NullPointer) for none.
    int addConsumer(IAVConsumer* consumer);
    IAVConsumer* findConsumer(int id);
    /// Gives it back, or null. It isn't called any more.
    IAVConsumer* removeConsumer(int id);
    void clearConsumer();

private:
    struct Session;
    std::shared_ptr<Session> session_;
};

}  // namespace vexcore
