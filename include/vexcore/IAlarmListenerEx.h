#pragma once

#include "platform/Export.h"
#include "vexcore/AlarmInfoEx.h"

namespace vexcore {

/// An application derives from this to hear the alarms that the recorder itself raises. Their major type is 4 for a
/// disk, which the description names: minor type 1 it works, 2 and 3 it has failed or is much too slow, 6 it is full, 7
/// the computer's clock has jumped ahead, so that for a day nothing is deleted for its age. It is 5 for a camera, named
/// by device and source id: minor type 1 pictures are lost as its disks are too slow, 9 writing keeps failing, 11 its
/// recording has ended; 5 all cameras together send more bytes a second than allowed.
class VEXCORE_API IAlarmListenerEx {
public:
    virtual ~IAlarmListenerEx() = default;
    virtual int onAlarm(const AlarmInfoEx& alarm) = 0;
};

}  // namespace vexcore
