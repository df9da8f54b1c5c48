#pragma once

#include "platform/Export.h"

namespace vexcore {

class AlarmInfo;
class AlarmInfoEx;

/// An application derives from this to hear the alarms of its devices. What it returns makes no difference.
class VEXCORE_API IAlarmCenterListener {
public:
    virtual ~IAlarmCenterListener() = default;

    /// From older devices.
    virtual int onAlarm(const AlarmInfo& alarm);
    virtual int onAlarmEx(const AlarmInfoEx& alarm);
};

}  // namespace vexcore
