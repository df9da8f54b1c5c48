#pragma once

#include <memory>
#include <vector>

#include "platform/Export.h"
#include "vexcore/CMSRecorder.h"
#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RecordState.h"

namespace vexcore {

class IAlarmListenerEx;
class IRecordStateListener;

/// An application derives from this when it has the cameras itself, and connects to them only while they are recorded
/// or something may happen before which pictures are wanted. It is asked for those that RecordPolicyManager got with
/// their device; a record centre's own aren't among them.
///
/// What isn't said otherwise is called on a thread of the recorder, one after the other, and may take its time. What
/// fails is tried again each second.
class VEXCORE_API IDataResourceManager {
public:
    virtual ~IDataResourceManager() = default;

    /// From now on the camera may be asked for, and its frames go to the recorder, from one thread. Comes again with
    /// each policy that is set, as that may want another stream.
    virtual bool startCapture(const RecordInfo& camera, const DeviceBaseInfo& device, int streamId,
                              const std::shared_ptr<CMSRecorder>& recorder) = 0;
    /// Frames are wanted; 0 when they will come.
    virtual int startVideo(const RecordInfo& camera) = 0;
    /// No frames are wanted any more, sound neither.
    virtual bool stopVideo(const RecordInfo& camera) = 0;
    /// Sound is wanted besides. A camera without any is recorded without.
    virtual bool startAudio(const RecordInfo&) { return true; }
    virtual bool stopAudio(const RecordInfo&) { return true; }
    /// A recording begins, of that stream.
    virtual bool setAVRecorderParam(const RecordInfo&, int /*streamId*/) { return true; }
    /// Alarms may have the camera recorded from now on, or no more.
    virtual void openAlarmRecord(const RecordInfo&) {}
    virtual void closeAlarmRecord(const RecordInfo&) {}
    virtual bool updateDeviceAddress(const RecordInfo&, const DeviceBaseInfo&) { return true; }

    /// The camera is closed: nothing more is wanted of it.
    virtual void removeSource(const RecordInfo&) = 0;
    /// All cameras are closed.
    virtual void clearSources() = 0;
    /// The last record centre has ended.
    virtual void release() {}

    /// Why a camera isn't connected, as ErrorInfoHelper knows the code; 0 when it is. Any thread may ask.
    virtual int getSourceState(const RecordInfo&) { return 0; }
    /// Adds for each camera of the application why it isn't connected, or 0, for whoever wants to know how all
    /// recordings fare. An application that can't tell them at once returns anything but 0 and is asked for each.
    virtual int getSourceStateList(std::vector<RecordState>&) { return -1; }
    /// Both listeners of the recorder are given first, once. They stay valid, and take what an application is to hear:
    /// alarms, and why a camera isn't connected.
    virtual void setRecordServiceListenerManager(IAlarmListenerEx*) {}
    virtual void setRecordStateListenerHandler(IRecordStateListener*) {}
};

}  // namespace vexcore
