#pragma once

#include "platform/Export.h"
#include "vexcore/AlarmInfoEx.h"

namespace vexcore {

/// The alarms that the recorder itself raises, by their major type and, in the two lists below it, by their minor type.
struct RecorderAlarm {
    enum MajorType { OfDisk = 4, OfCamera = 5 };
    /// The description names the disk as it was set. For a server or a share that may hold its user and password, so it
    /// doesn't belong into a log; the library's own never have them.
    enum DiskAlarm {
        DiskWorks = 1,     ///< also on a full one, once no camera has asked it for room for a minute
        DiskFailed = 2,    ///< or is much too slow for its cameras
        ServerFailed = 3,  ///< the same of an FTP server, or a share that can't be reached
        /// A camera finds no room: once for each disk, until it has some or nobody needs any. Or a disk is fuller than
        /// its AlarmThreshold allows: then a local one says so every two minutes, and the source id is its group alone.
        DiskFull = 6,
        ClockJumped = 7,  ///< the computer's own, ahead: for a day nothing is deleted for its age
        /// Once: the program's folder can't be written. If a disk isn't mounted at the next start, what is recorded may
        /// fill the disk around its folder.
        PlacesNotKept = 8,
    };
    /// Device and source id name the camera.
    enum CameraAlarm {
        PicturesLost = 1,     ///< its disks are too slow, or take nothing: again every few seconds while that lasts
        TooFast = 5,          ///< all cameras together send more bytes a second than allowed
        WritingFails = 9,     ///< says why, as RecordService.log: "-756 clear space failed"; once for each reason
        RecordingEnded = 11,  ///< also as it should: after an alarm, when a schedule ends, when a camera is closed
        OtherDevice = 13,     ///< it answers as the one that the description names: renamed, or in its place
    };
};

/// An application derives from this to hear the alarms that the recorder itself raises. No other listener hears that a
/// disk failed. RecordPolicyManager::addRecordServiceListener takes it.
class VEXCORE_API IAlarmListenerEx {
public:
    virtual ~IAlarmListenerEx() = default;
    virtual int onAlarm(const AlarmInfoEx& alarm) = 0;
};

}  // namespace vexcore
