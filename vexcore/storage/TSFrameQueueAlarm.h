#pragma once

#include "vexcore/AVDescription.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/RecordInfo.h"

namespace vexcore {

/// Raises an alarm when the queue of a camera that is recorded has no room for two key frames in a row: the disk is too
/// slow then, or gone. For the one thread that fills the queue.
class TSFrameQueueAlarm {
public:
    static constexpr int NoRoom = -2;  // what the queue says of a frame that it refuses

    /// Borrowed; null is none.
    void setListener(IAlarmListenerEx* listener) { listener_ = listener; }
    /// The camera that the alarms name.
    void setRecordInfo(const RecordInfo& source) { source_ = source; }

    /// Looks at what the queue said of a frame, 0 when it took it. Whether that raised the alarm.
    bool check(const AVDescription& frame, int result);

private:
    void raise() const;

    IAlarmListenerEx* listener_ = nullptr;
    RecordInfo source_;
    bool hasRefused_ = false;
};

}  // namespace vexcore
