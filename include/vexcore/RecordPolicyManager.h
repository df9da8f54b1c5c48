#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/Export.h"
#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/DeviceRecordStatReport.h"
#include "vexcore/ManualRecordPolicy.h"
#include "vexcore/RecordDirInfo.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RecordPolicy.h"
#include "vexcore/RecordState.h"

namespace vexcore {

class CMSRecorder;
class IAlarmListenerEx;
class IDataResourceManager;
class IRecordStateListener;
class RecordedCamera;

/// Decides when the cameras are recorded: by the week's schedule or all the time, by hand, and when something happens,
/// with the seconds before it. A record centre starts it and opens the cameras; a policy that is set afterwards for the
/// same device and camera takes the place of the centre's "all the time". In this order:
///
///     CMSRecordCenterV2 centre;
///     centre.setRecordDirInfoList(disks);
///     centre.openRecord(device, 1, 1, group, -1);
///     ScheduleRecordPolicy plan;
///     plan.setScheduleRecordOpenState(true);
///     plan.setScheduleRecordType(2);  // 1, which it is at first, records all the time
///     plan.setScheduleTimeParam(week);
///     AlarmRecordPolicy alarms;
///     alarms.setAlarmRecordOpenState(true);
///     alarms.setAlarmRecordTime(10, 30);  // seconds before and after
///     alarms.addAlarmEvent(opened);       // of the types 1 and 2, with the id 1
///     RecordPolicy policy;
///     policy.setDiskGroupId(group);        // otherwise the camera moves to group 1
///     policy.setCycleWriteFlag(true);      // the earliest recordings go when the disks are full; false ends recording
///     policy.setScheduleRecordPolicy(plan);
///     policy.setAlarmRecordPolicy(alarms);
///     RecordPolicyManager::getInstance()->setRecordPolicy(camera, policy);
///     RecordPolicyManager::getInstance()->startAlarmRecord("gate", 1, 2, 1);
///
/// A camera is known by the id of its device and its own number; the address only names its recordings. Schedules
/// follow the computer's clock on the wall. All operations may be called from anywhere, listeners included, and none
/// waits for a disk, except the two that end the service.
class VEXCORE_API RecordPolicyManager {
public:
    static RecordPolicyManager* getInstance();
    RecordPolicyManager(const RecordPolicyManager&) = delete;
    RecordPolicyManager& operator=(const RecordPolicyManager&) = delete;

    // A record centre calls these four.
    bool startPolicyService();
    bool initPolicyService();
    /// Ends all recordings, waits until what came is stored, and forgets the directories.
    void uninitPolicyService();
    void stopPolicyService();
    /// 1 when it is started, and 2 more when it is initialised.
    int getRecordServiceState() const;

    /// Where recordings go. An empty list ends what is being written, until there is another one. False when one is
    /// passed over: its disk type isn't set, its name is none of that type, or it is an FTP server for recordings
    /// without a usable space. The log says which.
    bool setRecordDirInfoList(const std::vector<RecordDirInfo>& directories);
    /// Adds them to the list: the state and the room that they have now, in MiB. Those that were passed over come last.
    void getRecordDirInfoList(std::vector<RecordDirInfo>& directories) const;
    /// Adds an entry for each local disk, named "disk" and its path, with the room of all directories there.
    void getDiskInfoList(std::vector<RecordDirInfo>& disks) const;

    /// 0, or -734 (InvalidDevice) for a device id or an address that no folder can be named after. The policy's disk
    /// group, days and sound count from now on, and not those with which a centre opened the camera; its stream is what
    /// it is opened with. Of the device only the address counts, and only when the camera has none; but if there is an
    /// IDataResourceManager, it is asked for the pictures of a device that has an address.
    int setRecordPolicy(const RecordInfo& camera, const RecordPolicy& policy, const DeviceBaseInfo& device = {});
    /// Lets the recorder take the frames of a camera that has a policy. False without one.
    bool getFrameQueue(const RecordInfo& camera, CMSRecorder& recorder) const;
    /// What has come is still stored.
    void closeRecord(const RecordInfo& camera);
    void closeAllRecord();

    /// -1 for a camera that has no other policy yet. With a delay, each start records for so many seconds.
    int addManualRecordPolicy(const ManualRecordPolicy& policy);
    /// -1 without a policy for it.
    int startManualRecord(const RecordInfo& camera);
    void stopManualRecord(const RecordInfo& camera);
    /// False when there is none.
    bool removeManualRecordPolicy(const RecordInfo& camera);
    bool hasManualRecordPolicy(const RecordInfo& camera) const;

    /// Tells of an alarm: whoever hears one, from CMSAlarmCenter2 or elsewhere, calls this, since nothing else does.
    /// Each camera of the device is recorded whose policy lists these three numbers, until the alarm is stopped and the
    /// policy's delay has passed. Stopped at once, it is recorded for the delay. The id is any number, if only the
    /// policy lists the same: alarms whose source is a text get one of yours. 0, also when no policy lists them.
    ///
    /// Searches for alarms find the minor types 1 to 5 and 9 of major type 1, and 21 and 23 to 34 of major type 6. What
    /// other alarms recorded is found only as a recording.
    int startAlarmRecord(const char* deviceId, int majorType, int minorType, int alarmId);
    void stopAlarmRecord(const char* deviceId, int majorType, int minorType, int alarmId);

    bool isRecording(const RecordInfo& camera) const;
    /// As IRecordStateListener tells it.
    int getSourceRecordState(const RecordInfo& camera) const;
    /// Of all cameras that have a policy, and of those besides that an IDataResourceManager has at hand. 0.
    int getRecordStateList(std::vector<RecordState>& states) const;
    /// No statistics are kept: 0, and the list stays as it is.
    int getDeviceRecordStatReportList(std::vector<DeviceRecordStatReport>&) const { return 0; }
    /// Names the device's next recordings after its new address, and tells an IDataResourceManager. CMSRecordCenterV2
    /// goes on connecting to the old one: close those cameras there, and open them with the new. False for no address.
    bool updateDeviceIP(const char* deviceId, const DeviceBaseInfo& device);

    /// Borrowed: an application that connects to the cameras itself, while they are wanted. Null is none; once it is
    /// removed, none of its calls is running any more.
    void setDataResourceManager(IDataResourceManager* manager);

    // Listeners are borrowed and may call anything here. Once they are removed, none of their calls is running any
    // more.
    /// Null removes it.
    void setRecordStateCallback(IRecordStateListener* listener);
    void addRecordServiceListener(IAlarmListenerEx* listener);
    void clearRecordServiceListeners();
    /// Bytes a second that all cameras together may send before an alarm tells of it; 0 is any.
    void setSpeedAlarmThreshold(int bytes);
    /// Bytes a second that a camera has sent, measured every three minutes; 0 before that, -1 for an unknown one.
    int getSpeed(const RecordInfo& camera) const;
    /// How many cameras there will be: with few, each one that is opened later may wait longer for a slow disk.
    void setMaxChannelNum(int cameras);
    /// Nothing depends on it.
    void setServiceManagerFlag(unsigned char) {}

private:
    friend class CMSRecordCenter;
    RecordPolicyManager();
    ~RecordPolicyManager();
    std::shared_ptr<RecordedCamera> find(const RecordInfo& camera) const;

    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
