#include <algorithm>

#include "vexcore/AlarmRecordPolicy.h"
#include "vexcore/AlarmSnapshotPolicy.h"
#include "vexcore/ManualRecordPolicy.h"
#include "vexcore/ScheduleRecordParam.h"
#include "vexcore/ScheduleRecordPolicy.h"
#include "vexcore/ScheduleSnapshotPolicy.h"

namespace vexcore {
namespace {

bool haveSameDays(const ScheduleTimeParam& one, const ScheduleTimeParam& other) {
    return std::ranges::is_permutation(*one.getScheduleWeekList(), *other.getScheduleWeekList());
}

void addOnce(std::vector<AlarmEvent>& events, const AlarmEvent& event) {
    const bool isThere = std::ranges::any_of(events, [&](const AlarmEvent& other) {
        return other.getAlarmId() == event.getAlarmId() && other.getAlarmType() == event.getAlarmType();
    });
    if (!isThere) events.push_back(event);
}

}  // namespace

bool AlarmRecordPolicy::setAlarmRecordTime(int before, int after) {
    return setAlarmPreRecordTime(before) && setAlarmDelayRecordTime(after);
}

void AlarmRecordPolicy::addAlarmEvent(const AlarmEvent& event) { addOnce(AlarmEventList_, event); }

bool AlarmRecordPolicy::operator==(const AlarmRecordPolicy& other) const {
    return AlarmPreRecordTime_ == other.AlarmPreRecordTime_ && AlarmDelayRecordTime_ == other.AlarmDelayRecordTime_ &&
           AlarmRecordFileLockedState_ == other.AlarmRecordFileLockedState_ &&
           AlarmRecordOpenState_ == other.AlarmRecordOpenState_ &&
           std::ranges::is_permutation(AlarmEventList_, other.AlarmEventList_);
}

bool AlarmSnapshotPolicy::setAlarmSnapshotTime(int before, int after) {
    return setAlarmPreSnapshotTime(before) && setAlarmDelaySnapshotTime(after);
}

void AlarmSnapshotPolicy::addAlarmEvent(const AlarmEvent& event) { addOnce(AlarmEventList_, event); }

bool AlarmSnapshotPolicy::operator==(const AlarmSnapshotPolicy& other) const {
    return SnapshotParameter_ == other.SnapshotParameter_ && AlarmPreSnapshotTime_ == other.AlarmPreSnapshotTime_ &&
           AlarmDelaySnapshotTime_ == other.AlarmDelaySnapshotTime_ &&
           AlarmSnapshotFileLockedState_ == other.AlarmSnapshotFileLockedState_ &&
           AlarmSnapshotOpenState_ == other.AlarmSnapshotOpenState_ &&
           std::ranges::is_permutation(AlarmEventList_, other.AlarmEventList_);
}

bool ManualRecordPolicy::operator==(const ManualRecordPolicy& other) const {
    return PreRecordTime_ == other.PreRecordTime_ && FileLocked_ == other.FileLocked_;
}

bool ScheduleRecordPolicy::operator==(const ScheduleRecordPolicy& other) const {
    return ScheduleRecordOpenState_ == other.ScheduleRecordOpenState_ &&
           ScheduleRecordType_ == other.ScheduleRecordType_ &&
           haveSameDays(ScheduleTimeParam_, other.ScheduleTimeParam_);
}

bool ScheduleSnapshotPolicy::operator==(const ScheduleSnapshotPolicy& other) const {
    return ScheduleSnapshotOpenState_ == other.ScheduleSnapshotOpenState_ && ScheduleType_ == other.ScheduleType_ &&
           SnapshotParameter_ == other.SnapshotParameter_ &&
           haveSameDays(ScheduleTimeParam_, other.ScheduleTimeParam_) &&
           std::ranges::is_permutation(*ScheduleTimeParam_.getScheduleTimeSegmentList(),
                                       *other.ScheduleTimeParam_.getScheduleTimeSegmentList());
}

bool ScheduleRecordParam::operator==(const ScheduleRecordParam& other) const {
    return DeviceId_ == other.DeviceId_ && CameraId_ == other.CameraId_ && EnableRecord_ == other.EnableRecord_ &&
           ScheduleRecordType_ == other.ScheduleRecordType_ && EnableRecordAudio_ == other.EnableRecordAudio_;
}

}  // namespace vexcore
