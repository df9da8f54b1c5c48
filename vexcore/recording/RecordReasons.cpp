#include "vexcore/recording/RecordReasons.h"

#include <algorithm>

#include "base/time/DateTime.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

using quenor::Second;
constexpr int AllTheTime = 1;
constexpr RecordReason ByPlan{0, 0}, ByHand{0, 1};

/// Whether a schedule holds, and in how many microseconds that may be different.
struct Planned {
    bool holds = false;
    std::int64_t nextChange = 0;
};

Planned plannedAt(const ScheduleTimeParam& schedule, std::int64_t wall) {
    const std::int64_t now = wall / Second;
    const quenor::DateTime time = quenor::secondsToDateTime(static_cast<std::uint32_t>(now));
    const std::int64_t ofDay = time.hour * quenor::SecondsPerHour + time.minute * 60 + time.second;
    // Nobody tells when the clock is set, or when summer time begins, which it does at a full minute: so the clock is
    // looked at every ten seconds.
    std::int64_t next = now - now % 10 + 10;
    Planned planned;
    const auto check = [&](std::int64_t begin, std::int64_t end) {  // both belong to it
        if (begin <= now && now <= end) planned.holds = true;
        if (begin > now) next = std::min(next, begin);
        if (end >= now) next = std::min(next, end + 1);
    };
    for (const ScheduleTimeSegment& span : *schedule.getScheduleTimeSegmentList()) {
        check(span.getBeginTime(), span.getEndTime());
    }
    for (const ScheduleWeek& day : *schedule.getScheduleWeekList()) {
        if (day.getWeekDay() != time.dayOfWeek) continue;
        for (const ScheduleTime& span : *day.getScheduleTimeList()) {
            check(now - ofDay + span.getStartTime(), now - ofDay + span.getEndTime());
        }
    }
    planned.nextChange = next * Second - wall;
    return planned;
}

}  // namespace

RecordMoment RecordMoment::now() { return {quenor::Clock::localWall(), quenor::Clock::steady()}; }

void RecordReasons::setPolicy(const ScheduleRecordPolicy& plan, const AlarmRecordPolicy& alarms) {
    plan_ = plan;
    alarms_ = alarms;
    if (!alarms_.isAlarmRecordOpened()) std::erase_if(entries_, [](const Entry& entry) { return entry.alarm; });
}

void RecordReasons::setManualPolicy(const std::optional<ManualRecordPolicy>& policy) {
    stopByHand();
    manual_ = policy;
}

RecordReasons::Entries::iterator RecordReasons::find(const AlarmEvent& alarm) {
    return std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) { return entry.alarm == alarm; });
}

bool RecordReasons::startByHand(const RecordMoment& now) {
    if (!manual_) return false;
    stopByHand();
    entries_.push_back({std::nullopt, now.steady});
    return true;
}

void RecordReasons::stopByHand() {
    std::erase_if(entries_, [](const Entry& entry) { return !entry.alarm; });
}

void RecordReasons::startAlarm(const AlarmEvent& alarm) {
    const auto& listed = alarms_.getAlarmEventList();
    const bool isListed = std::find(listed.begin(), listed.end(), alarm) != listed.end();
    if (!alarms_.isAlarmRecordOpened() || !isListed) return;
    const auto known = find(alarm);
    if (known == entries_.end()) {
        entries_.push_back({alarm, std::nullopt});
    } else {
        known->delaysSince = std::nullopt;
    }
}

void RecordReasons::stopAlarm(const AlarmEvent& alarm, const RecordMoment& now) {
    const auto known = find(alarm);
    if (known != entries_.end()) known->delaysSince = now.steady;
}

std::int64_t RecordReasons::endOf(const Entry& entry) const {
    if (!entry.delaysSince) return Never;
    // After an alarm a second more, so that its last one is whole.
    if (entry.alarm) return *entry.delaysSince + (std::int64_t{alarms_.getAlarmDelayRecordTime()} + 1) * Second;
    const std::int64_t delay = manual_->getDelayRecordTime();
    return delay == 0 ? Never : *entry.delaysSince + delay * Second;
}

RecordReasons::Present RecordReasons::at(const RecordMoment& now) {
    std::erase_if(entries_, [&](const Entry& entry) { return endOf(entry) <= now.steady; });
    Present present;
    const auto add = [&](const RecordReason& reason) {
        const bool isKnown = std::any_of(present.reasons.begin(), present.reasons.end(), [&](const RecordReason& r) {
            return r.majorType == reason.majorType && r.minorType == reason.minorType;
        });
        if (!isKnown) present.reasons.push_back(reason);
    };
    if (plan_.isScheduleRecordOpened()) {
        Planned planned{true, Never};
        if (plan_.getScheduleRecordType() != AllTheTime) planned = plannedAt(plan_.getScheduleTimeParam(), now.wall);
        if (planned.holds) add(ByPlan);
        present.nextChange = planned.nextChange;
    }
    for (const Entry& entry : entries_) {
        add(entry.alarm ? RecordReason{entry.alarm->getMajorAlarmType(), entry.alarm->getAlarmType()} : ByHand);
        present.isLocked |= entry.alarm ? alarms_.isAlarmRecordFileLocked() : manual_->isFileLocked();
        const std::int64_t end = endOf(entry);
        if (end != Never) present.nextChange = std::min(present.nextChange, end - now.steady);
    }
    return present;
}

int RecordReasons::secondsBefore() const {
    return std::max({0, alarms_.isAlarmRecordOpened() ? alarms_.getAlarmPreRecordTime() : 0,
                     manual_ ? manual_->getPreRecordTime() : 0});
}

}  // namespace vexcore
