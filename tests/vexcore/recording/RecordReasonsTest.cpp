#include "vexcore/recording/RecordReasons.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "base/time/DateTime.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

using quenor::Second;
constexpr int Monday = 1, Tuesday = 2;

AlarmEvent alarm(int major, int minor, int id) {
    AlarmEvent event;
    event.setMajorAlarmType(major);
    event.setAlarmType(minor);
    event.setAlarmId(id);
    return event;
}

/// A camera whose clocks go on as a test says, and the reasons to record it as text.
class Reasons : public testing::Test {
protected:
    Reasons() {
        plan_.setScheduleRecordOpenState(true);
        plan_.setScheduleRecordType(2);
        alarms_.setAlarmRecordOpenState(true);
        alarms_.setAlarmRecordTime(10, 5);
        alarms_.setAlarmEventList({alarm(1, 2, 1), alarm(1, 2, 2), alarm(6, 30, 1)});
    }
    void setWall(int day, int hour, int minute, int second) {  // 1 July 2024 was a Monday
        now_.wall = quenor::makeTime(2024, 7, day, hour, minute, second) * Second;
    }
    void pass(double seconds) {
        now_.wall += std::int64_t(seconds * Second);
        now_.steady += std::int64_t(seconds * Second);
    }
    std::string present() {
        std::string text;
        const auto present = reasons_.at(now_);
        for (const RecordReason& reason : present.reasons) {
            text += std::to_string(reason.majorType) + "/" + std::to_string(reason.minorType) + " ";
        }
        return text + (present.isLocked ? "locked" : "");
    }
    /// Goes on to the next change that comes by itself, and tells after how many seconds; -1 when none comes for a day.
    double change() {
        const std::string before = present();
        const std::int64_t begin = now_.steady;
        while (present() == before) {
            const std::int64_t next = reasons_.at(now_).nextChange;
            if (next == RecordReasons::Never || now_.steady - begin > 86'400 * Second) return -1;
            EXPECT_GT(next, 0);
            pass(double(next) / Second);
        }
        return double(now_.steady - begin) / Second;
    }

    ScheduleRecordPolicy plan_;
    AlarmRecordPolicy alarms_;
    RecordReasons reasons_;
    RecordMoment now_{0, 77};
};

ScheduleTimeParam week(int day, int begin, int end) {
    ScheduleTime time;
    time.setStartTime(begin);
    time.setEndTime(end);
    ScheduleWeek week;
    week.setWeekDay(day);
    week.setScheduleTimeList({time});
    ScheduleTimeParam schedule;
    schedule.setScheduleWeekList({week});
    return schedule;
}

TEST_F(Reasons, AreThePlanOfTheWeek) {
    const struct {
        const char* name;
        ScheduleTimeParam schedule;
        int day, hour, minute, second;
        bool holds;
        double change;
    } cases[] = {
        {"before it", week(Monday, 28'800, 64'800), 1, 7, 59, 59, false, 1},
        {"its first second", week(Monday, 28'800, 64'800), 1, 8, 0, 0, true, 36'001},
        {"its last second", week(Monday, 28'800, 64'800), 1, 18, 0, 0, true, 1},
        {"after it", week(Monday, 28'800, 64'800), 1, 18, 0, 1, false, -1},
        {"another day", week(Tuesday, 28'800, 64'800), 1, 12, 0, 0, false, 72'000},
        {"to midnight", week(Monday, 64'800, 86'399), 1, 23, 0, 0, true, 3'600},
        {"an end before its begin", week(Monday, 79'200, 21'600), 1, 23, 0, 0, false, -1},
    };
    for (const auto& now : cases) {
        SCOPED_TRACE(now.name);
        plan_.setScheduleTimeParam(now.schedule);
        reasons_.setPolicy(plan_, alarms_);
        setWall(now.day, now.hour, now.minute, now.second);
        EXPECT_EQ(present(), now.holds ? "0/0 " : "");
        EXPECT_EQ(change(), now.change);
    }
}

TEST_F(Reasons, AreADateOnAnyDay) {
    setWall(3, 12, 0, 0);
    const auto begin = std::uint32_t(now_.wall / Second + 3);
    ScheduleTimeParam schedule;
    schedule.setScheduleTimeSegmentList({{begin, begin + 4}});
    plan_.setScheduleTimeParam(schedule);
    reasons_.setPolicy(plan_, alarms_);
    pass(0.25);
    EXPECT_EQ(change(), 2.75);
    EXPECT_EQ(present(), "0/0 ");
    EXPECT_EQ(change(), 5);
    EXPECT_EQ(present(), "");
}

TEST_F(Reasons, FollowAClockThatIsSet) {
    plan_.setScheduleTimeParam(week(Monday, 28'800, 64'800));
    reasons_.setPolicy(plan_, alarms_);
    setWall(1, 3, 0, 7);
    EXPECT_EQ(present(), "");
    EXPECT_EQ(reasons_.at(now_).nextChange, 3 * Second) << "or nobody would notice";
    setWall(1, 9, 0, 0);
    EXPECT_EQ(present(), "0/0 ");
    setWall(1, 7, 0, 0);
    EXPECT_EQ(present(), "");
}

TEST_F(Reasons, AreAllTheTimeWithoutASchedule) {
    plan_.setScheduleRecordType(1);
    reasons_.setPolicy(plan_, alarms_);
    EXPECT_EQ(present(), "0/0 ");
    EXPECT_EQ(change(), -1);
    plan_.setScheduleRecordOpenState(false);
    reasons_.setPolicy(plan_, alarms_);
    EXPECT_EQ(present(), "");
}

TEST_F(Reasons, AreAlarmsAndTheSecondsAfterThem) {
    reasons_.setPolicy({}, alarms_);
    EXPECT_EQ(reasons_.secondsBefore(), 10);
    reasons_.startAlarm(alarm(1, 2, 3));
    reasons_.startAlarm(alarm(6, 31, 1));
    EXPECT_EQ(present(), "") << "the policy doesn't list them";

    reasons_.startAlarm(alarm(1, 2, 1));
    reasons_.startAlarm(alarm(6, 30, 1));
    EXPECT_EQ(present(), "1/2 6/30 ");
    EXPECT_EQ(change(), -1);
    reasons_.stopAlarm(alarm(1, 2, 1), now_);
    pass(5.5);
    EXPECT_EQ(present(), "1/2 6/30 ");
    EXPECT_EQ(change(), 0.5);
    EXPECT_EQ(present(), "6/30 ");

    reasons_.stopAlarm(alarm(6, 30, 1), now_);
    pass(2);
    reasons_.startAlarm(alarm(6, 30, 1));
    pass(100);
    EXPECT_EQ(present(), "6/30 ") << "it is active again";
    reasons_.stopAlarm(alarm(6, 30, 1), now_);
    now_.wall += 3600 * Second;  // summer time begins
    EXPECT_EQ(change(), 6);
    EXPECT_EQ(present(), "");
    reasons_.stopAlarm(alarm(6, 30, 1), now_);
    EXPECT_EQ(present(), "");
}

TEST_F(Reasons, HoldWhileOneOfTwoInputsDoes) {
    reasons_.setPolicy({}, alarms_);
    reasons_.startAlarm(alarm(1, 2, 1));
    reasons_.startAlarm(alarm(1, 2, 2));
    reasons_.stopAlarm(alarm(1, 2, 1), now_);
    pass(60);
    EXPECT_EQ(present(), "1/2 ");
}

TEST_F(Reasons, EndAtOnceWithTheirPolicy) {
    alarms_.setAlarmRecordFileLockedState(true);
    reasons_.setPolicy({}, alarms_);
    reasons_.startAlarm(alarm(1, 2, 1));
    reasons_.startAlarm(alarm(1, 2, 2));
    reasons_.stopAlarm(alarm(1, 2, 2), now_);
    EXPECT_EQ(present(), "1/2 locked");
    // What isn't listed any more holds until it stops.
    alarms_.setAlarmEventList({alarm(6, 30, 1)});
    reasons_.setPolicy({}, alarms_);
    EXPECT_EQ(present(), "1/2 locked");
    reasons_.stopAlarm(alarm(1, 2, 1), now_);
    EXPECT_EQ(change(), 6);

    reasons_.startAlarm(alarm(6, 30, 1));
    alarms_.setAlarmRecordOpenState(false);
    reasons_.setPolicy({}, alarms_);
    EXPECT_EQ(present(), "");
    EXPECT_EQ(reasons_.secondsBefore(), 0);
    reasons_.startAlarm(alarm(6, 30, 1));
    EXPECT_EQ(present(), "");
}

TEST_F(Reasons, AreAPersonsForAsLongAsWanted) {
    EXPECT_FALSE(reasons_.startByHand(now_));
    ManualRecordPolicy manual;
    manual.setDelayRecordTime(10);
    manual.setPreRecordTime(3);
    manual.setFileLocked(true);
    reasons_.setManualPolicy(manual);
    EXPECT_EQ(reasons_.secondsBefore(), 3);
    EXPECT_EQ(present(), "");
    EXPECT_TRUE(reasons_.startByHand(now_));
    pass(6);
    EXPECT_TRUE(reasons_.startByHand(now_));
    EXPECT_EQ(present(), "0/1 locked");
    EXPECT_EQ(change(), 10);
    EXPECT_EQ(present(), "");

    manual.setDelayRecordTime(0);
    reasons_.setManualPolicy(manual);
    EXPECT_TRUE(reasons_.startByHand(now_));
    EXPECT_EQ(change(), -1);
    reasons_.stopByHand();
    EXPECT_EQ(present(), "");
    EXPECT_TRUE(reasons_.startByHand(now_));
    reasons_.setManualPolicy({});
    EXPECT_EQ(present(), "");
    EXPECT_FALSE(reasons_.hasManualPolicy());
}

}  // namespace
}  // namespace vexcore
