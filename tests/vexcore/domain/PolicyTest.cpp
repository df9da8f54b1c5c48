#include <gtest/gtest.h>

#include "vexcore/RecordPolicy.h"
#include "vexcore/SnapshotPolicy.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/messages/SnapshotFileList.h"

namespace vexcore {
namespace {

ScheduleTimeParam days(const std::vector<int>& weekDays) {
    std::vector<ScheduleWeek> weeks;
    for (const int weekDay : weekDays) {
        ScheduleTime span;
        span.setEndTime(weekDay * 3600);
        weeks.emplace_back().setWeekDay(weekDay);
        weeks.back().setScheduleTimeList({span});
    }
    ScheduleTimeParam schedule;
    schedule.setScheduleWeekList(weeks);
    return schedule;
}

TEST(RecordPolicy, CarriesTheScheduleOfAWeek) {
    RecordPolicy policy;
    policy.setCameraId(3);
    policy.enableRecordAudio(true);
    ScheduleRecordPolicy schedule;
    schedule.setScheduleRecordOpenState(true);
    schedule.setScheduleTimeParam(days({1, 2}));
    policy.setScheduleRecordPolicy(schedule);
    const std::string text =
        "<RecordPolicyList>\n"
        "\t<RecordPolicy DeviceId=\"\" CameraId=\"3\" SaveDays=\"15\" AudioOpenFlag=\"true\" CycleWriteFlag=\"false\""
        " IsRedundancy=\"false\" DiskGroupId=\"1\" StreamId=\"1\">\n"
        "\t\t<AlarmRecordPolicy AlarmPreRecordTime=\"0\" AlarmDelayRecordTime=\"30\" AlarmFileLockFlag=\"false\""
        " AlarmFileOpenFlag=\"false\">\n"
        "\t\t\t<AlarmEventList />\n"
        "\t\t</AlarmRecordPolicy>\n"
        "\t\t<ScheduleRecordPolicy ScheduleRecordOpenFlag=\"true\" ScheduleReocrdType=\"1\">\n"
        "\t\t\t<ScheduleRecordTimeParam DeviceId=\"\" CameraId=\"0\">\n"
        "\t\t\t\t<ScheduleWeekList>\n"
        "\t\t\t\t\t<ScheduleWeek WeekDay=\"1\">\n"
        "\t\t\t\t\t\t<ScheduleTimeList>\n"
        "\t\t\t\t\t\t\t<ScheduleTime StartTime=\"0\" EndTime=\"3600\" />\n"
        "\t\t\t\t\t\t</ScheduleTimeList>\n"
        "\t\t\t\t\t</ScheduleWeek>\n"
        "\t\t\t\t\t<ScheduleWeek WeekDay=\"2\">\n"
        "\t\t\t\t\t\t<ScheduleTimeList>\n"
        "\t\t\t\t\t\t\t<ScheduleTime StartTime=\"0\" EndTime=\"7200\" />\n"
        "\t\t\t\t\t\t</ScheduleTimeList>\n"
        "\t\t\t\t\t</ScheduleWeek>\n"
        "\t\t\t\t</ScheduleWeekList>\n"
        "\t\t\t\t<ScheduleTimeSegmentList />\n"
        "\t\t\t</ScheduleRecordTimeParam>\n"
        "\t\t</ScheduleRecordPolicy>\n"
        "\t</RecordPolicy>\n"
        "</RecordPolicyList>\n";
    EXPECT_EQ(createXmlString(std::vector{policy}), text);
    std::vector<RecordPolicy> read;
    EXPECT_TRUE(parseXmlString(text, read));
    EXPECT_EQ(read, std::vector{policy});
}

TEST(ScheduleRecordPolicy, ComparesTheDaysInAnyOrder) {
    const struct {
        std::vector<int> one, other;
        bool areEqual;
    } cases[] = {{{1, 2}, {2, 1}, true}, {{1, 1}, {1, 2}, false}, {{1, 1, 2}, {1, 2, 2}, false}, {{1}, {1, 1}, false}};
    for (const auto& [one, other, areEqual] : cases) {
        ScheduleRecordPolicy record, otherRecord;
        ScheduleSnapshotPolicy snapshot, otherSnapshot;
        record.setScheduleTimeParam(days(one));
        otherRecord.setScheduleTimeParam(days(other));
        snapshot.setScheduleTimeParam(days(one));
        otherSnapshot.setScheduleTimeParam(days(other));
        EXPECT_EQ(record == otherRecord, areEqual);
        EXPECT_EQ(snapshot == otherSnapshot, areEqual);
    }
}

TEST(AlarmPolicy, KeepsEventsThatDifferInAnything) {
    const auto eventOf = [](int major, int type) {
        AlarmEvent event;
        event.setMajorAlarmType(major);
        event.setAlarmType(type);
        return event;
    };
    AlarmRecordPolicy record;
    AlarmSnapshotPolicy snapshot;
    for (const AlarmEvent& event : {eventOf(1, 1), eventOf(2, 1), eventOf(1, 1)}) {
        record.addAlarmEvent(event);
        snapshot.addAlarmEvent(event);
    }
    const std::vector expected{eventOf(1, 1), eventOf(2, 1)};
    EXPECT_EQ(record.getAlarmEventList(), expected);
    EXPECT_EQ(snapshot.getAlarmEventList(), expected);

    // Pictures tell no major type, but some devices do.
    EXPECT_EQ(createXmlString(snapshot).find("MajorAlarmType"), std::string::npos);
    EXPECT_TRUE(
        parseXmlString("<AlarmSnapshotPolicy><AlarmEventList><AlarmEvent MajorAlarmType='2' AlarmType='1'/>"
                       "</AlarmEventList></AlarmSnapshotPolicy>",
                       snapshot));
    EXPECT_EQ(snapshot.getAlarmEventList(), std::vector{eventOf(2, 1)});
}

TEST(SnapshotFileList, KeepsTheFilesOfACameraTogetherAndNamesThem) {
    SnapshotFileList list;
    const struct {
        const char* device;
        int camera;
        std::int64_t time;
    } files[] = {{"gate", 1, 1}, {"yard", 1, 2}, {"gate", 1, 1299215167089}, {"gate", 2, 4}};
    for (const auto& [device, camera, time] : files) {
        SnapshotFile& file = list.getFiles()->emplace_back();
        file.setDeviceId(device);
        file.setDeviceIP("10.0.0.7");
        file.setCameraId(camera);
        file.setSnapshotFileTime(time);
        file.setSnapshotPolicyType(1);
    }
    SnapshotFileList read;
    EXPECT_TRUE(parseXmlString(createXmlString(list), read));
    std::vector<std::string> names;
    for (const SnapshotFile& file : *read.getFiles()) names.push_back(file.getSnapshotFileName());
    EXPECT_EQ(names, (std::vector<std::string>{
                         "gate_10.0.0.7_1_19700101000000001_1.jpg", "gate_10.0.0.7_1_20110304050607089_1.jpg",
                         "yard_10.0.0.7_1_19700101000000002_1.jpg", "gate_10.0.0.7_2_19700101000000004_1.jpg"}));
}

}  // namespace
}  // namespace vexcore
