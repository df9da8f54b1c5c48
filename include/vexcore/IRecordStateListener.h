#pragma once

#include "platform/Export.h"

namespace vexcore {

/// An application derives from this to hear how the recording of its cameras fares.
class VEXCORE_API IRecordStateListener {
public:
    virtual ~IRecordStateListener() = default;

    /// 0 it is being written, -2 it isn't recorded, -8 it can't be written, -10 nothing has been written yet; any other
    /// code tells why a camera isn't connected, as ErrorInfoHelper does. Until it is connected again, 0 isn't told,
    /// though its last pictures are still written. Why it can't be written, IAlarmListenerEx hears as
    /// RecorderAlarm::WritingFails. Comes when the state has changed; what it returns makes no difference.
    virtual int onRecordState(const char* deviceId, int cameraId, int state) = 0;
};

}  // namespace vexcore
