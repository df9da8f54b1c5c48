#pragma once

#include "vexcore/AlarmInfo.h"
#include "vexcore/AlarmInfoEx.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/central/Deliveries.h"

namespace vexcore {

/// Takes what devices report, on the reading thread: it must not wait.
class AlarmReceiver {
public:
    /// Whom it comes from, as the source of the reception's calls.
    using Device = Deliveries::Source;

    virtual ~AlarmReceiver() = default;
    virtual void takeAlarm(Device from, const AlarmInfo& alarm) = 0;
    virtual void takeAlarm(Device from, const AlarmInfoEx& alarm) = 0;
    /// 0 once a device is connected, else why it isn't; only changes are told.
    virtual void takeState(Device from, const DeviceInfoEx& device, int code) = 0;
};

}  // namespace vexcore
