#pragma once

#include "platform/Export.h"

namespace vexcore {

/// How the recording of a camera fares. Any other number is the result for which the camera isn't connected, as
/// ErrorInfoHelper explains it.
struct CameraRecording {
    enum State {
        Written = 0,
        NotWanted = -2,    ///< nothing asks for it now
        NotWritten = -8,   ///< its disks take nothing
        NothingYet = -10,  ///< to write: no picture has come
    };
};

/// An application derives from this to hear how the recording of its cameras fares.
class VEXCORE_API IRecordStateListener {
public:
    virtual ~IRecordStateListener() = default;

    /// Comes when the state has changed; what it returns makes no difference. A camera that falls silent, as when a
    /// cable is pulled, counts as before for half a minute or more; searches show such gaps. Until a lost camera is
    /// connected again, Written isn't told, though its last pictures are still written. Why it can't be written,
    /// IAlarmListenerEx hears as RecorderAlarm::WritingFails.
    virtual int onRecordState(const char* deviceId, int cameraId, int state) = 0;
};

}  // namespace vexcore
