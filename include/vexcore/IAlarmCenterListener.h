#pragma once

#include "platform/Export.h"

namespace vexcore {

class AlarmInfo;
class AlarmInfoEx;

/// An application derives from this to hear the alarms of its devices. They come in two forms, from some devices in
/// both: hear both. What it returns makes no difference.
class VEXCORE_API IAlarmCenterListener {
public:
    virtual ~IAlarmCenterListener() = default;

    /// The older form.
    virtual int onAlarm(const AlarmInfo& alarm);
    virtual int onAlarmEx(const AlarmInfoEx& alarm);
};

}  // namespace vexcore
