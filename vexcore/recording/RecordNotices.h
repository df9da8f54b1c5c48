#pragma once

#include "vexcore/AlarmInfoEx.h"
#include "vexcore/RecordInfo.h"

namespace vexcore {

/// Somebody who hears what the recorders have to say. It is called by threads that do nothing else meanwhile, so it
/// must not wait.
class RecordNotices {
public:
    virtual ~RecordNotices() = default;
    /// IAlarmListenerEx.h lists the types.
    virtual void postAlarm(const AlarmInfoEx& alarm) = 0;
    /// After each write and at the end of a recording, whether or not the state is another one.
    virtual void postState(const RecordInfo& source, int state) = 0;
};

}  // namespace vexcore
