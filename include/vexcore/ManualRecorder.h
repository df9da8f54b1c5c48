#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/IMessageListener.h"

namespace vexcore {

/// Records one stream of a camera into a file of this computer, as a transport stream that players open. It connects
/// again each second when the camera is lost, and goes on in the same file.
class VEXCORE_API ManualRecorder {
public:
    ManualRecorder();
    ManualRecorder(const DeviceInfoEx& device, int cameraId, int streamId);
    ~ManualRecorder();
    ManualRecorder(const ManualRecorder&) = delete;
    ManualRecorder& operator=(const ManualRecorder&) = delete;

    // Settings count from the next recording on.
    void setDeviceInfo(const DeviceInfoEx& device);
    void setCameraId(int cameraId);
    void setStreamId(int streamId);
    /// Makes no difference: it is TCP.
    void setTransferProtocol(int /*protocol*/) {}
    /// Without a listener nothing is recorded. It hears 0 whenever the stream runs, and the code of each failure: -105
    /// (CannotWriteFile) when the disk takes no more, which ends the recording, -6 (WrongEnvironment) when the camera's
    /// pictures can't be recorded.
    void setMessageListener(IMessageListener* listener);
    /// A camera that gives no sound is recorded all the same, and asked for it every ten seconds. Sound stays as the
    /// camera codes it, which players don't play; MPEG_TS_Unpackager takes it out.
    void setRecordAudioFlag(bool on);
    void setRecordFileName(const char* name);

    /// Empties the file if there is one. -4 (NullPointer) without a listener, -8 (InvalidParameter) without a name, -11
    /// (RunsAlready) while it records, -103 (CannotOpenFile) when the file can't be opened or another recorder writes
    /// it.
    int startRecord();
    /// The listener may call it too.
    void stopRecord();

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
