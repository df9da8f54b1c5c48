#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <vector>

#include "vexcore/AlarmEvent.h"
#include "vexcore/AlarmRecordPolicy.h"
#include "vexcore/ManualRecordPolicy.h"
#include "vexcore/ScheduleRecordPolicy.h"
#include "vexcore/archive/RecordReason.h"

namespace vexcore {

/// What the clocks show, in microseconds. Schedules follow the user's clock on the wall; delays don't, so that setting
/// that clock, or summer time, cuts no recording short.
struct RecordMoment {
    std::int64_t wall = 0;
    std::int64_t steady = 0;
    static RecordMoment now();
};

/// Why one camera is recorded. Each reason is an entry of one list: a camera that is started by hand, or an alarm, with
/// the time from which a delay runs; the plan adds its own while it holds. Whoever uses this tells the time, and asks
/// again when the reasons may have changed by themselves.
class RecordReasons {
public:
    static constexpr std::int64_t Never = std::numeric_limits<std::int64_t>::max();

    /// Alarms that hold go on with the new delay; they all end when alarms aren't recorded any more.
    void setPolicy(const ScheduleRecordPolicy& plan, const AlarmRecordPolicy& alarms);
    /// Ends a recording by hand. None forgets how to record by hand.
    void setManualPolicy(const std::optional<ManualRecordPolicy>& policy);
    bool hasManualPolicy() const { return manual_.has_value(); }

    /// False without a policy for it. A repeated start lengthens the recording.
    bool startByHand(const RecordMoment& now);
    void stopByHand();

    /// Does nothing for an alarm that the policy doesn't list. One that starts again is active again.
    void startAlarm(const AlarmEvent& alarm);
    /// From now on the policy's delay runs.
    void stopAlarm(const AlarmEvent& alarm, const RecordMoment& now);

    struct Present {
        std::vector<RecordReason> reasons;
        bool isLocked = false;
        std::int64_t nextChange = Never;  // in so many microseconds they may be others
    };
    Present at(const RecordMoment& now);

    /// How much of the time before a start is wanted.
    int secondsBefore() const;
    /// Whether pictures have to be there when something happens.
    bool isAwaited() const { return alarms_.isAlarmRecordOpened() || secondsBefore() > 0; }

private:
    struct Entry {
        std::optional<AlarmEvent> alarm;          // none: by hand
        std::optional<std::int64_t> delaysSince;  // none: goes on until it is stopped
    };
    using Entries = std::vector<Entry>;
    Entries::iterator find(const AlarmEvent& alarm);
    std::int64_t endOf(const Entry& entry) const;

    ScheduleRecordPolicy plan_;
    AlarmRecordPolicy alarms_;
    std::optional<ManualRecordPolicy> manual_;
    Entries entries_;
};

}  // namespace vexcore
