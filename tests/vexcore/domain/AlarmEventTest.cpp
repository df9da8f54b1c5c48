/*
 * Checks that alarm events keep their schedule and actions on the way to bytes or XML and back.
 * withAllActions fills an event with one action of each of four kinds, and the constants reaction
 * and eventXml spell the same values out by hand. A value changed in a helper therefore has to
 * change in both constants too. The two forms carry different things: the XML keeps fields, such
 * as the siren's device, that the bytes leave out. Input that can't be read has to leave the
 * target as it was.
 */
#include <gtest/gtest.h>

#include <string>

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/AlarmIOEvent.h"
#include "vexcore/MotionDetectionEvent.h"
#include "vexcore/domain/AlarmEventXml.h"

namespace vexcore {
namespace {

using namespace std::string_literals;

// Times are seconds since midnight: 7200 is 2 * 3600, and 9000 is half an hour more. In the bytes
// they are 0x1C20 and 0x2328, after a count of one day, the week day 2 and a count of one span.
ScheduleTimeParam tuesdayFromTwoToHalfPastTwo() {
    ScheduleTime span;
    span.setStartTime(7200);
    span.setEndTime(9000);
    ScheduleWeek day;
    day.setWeekDay(2);
    day.setScheduleTimeList({span});
    ScheduleTimeParam schedule;
    // Has to be the device that withAllActions gives the event. The bytes hold no device for the
    // schedule, so a comparison after reading succeeds because the two agree.
    schedule.setDeviceId("door");
    schedule.setScheduleWeekList({day});
    return schedule;
}

template <class Event>
Event withAllActions() {
    AlarmOutAction out;
    out.setDeviceId("siren");
    out.setAlarmOutId(1);
    out.setAlarmOutFlag(2);
    out.setEventTypeId(3);
    AlarmRecordAction record;
    record.setDeviceId("recorder");
    record.setCameraId(4);
    record.setPreRecordTime(5);
    record.setRecordTime(30);
    record.setEnableRecordAudio(true);
    AlarmPTZAction ptz;
    ptz.setDeviceId("dome");
    ptz.setCameraId(4);
    ptz.setComId(6);
    ptz.setPtzId(7);
    // The command is not text and ends with a zero, so its length is passed along. The 3 is
    // written before the ten bytes kept for the command, and tells its own zero from the padding.
    ptz.setPtzOperationCmd("\xFF\1\0"s.data(), 3);
    ptz.setReserve(8);
    OSDInfo text;
    text.setOSDType(1);
    text.setOSDEnableFlag(true);
    text.setTopX(10);
    text.setTopY(20);
    text.setInfo("Run");
    AlarmOverlayAction overlay;
    overlay.setCameraId(4);
    overlay.setOSDInfo(text);

    Event event;
    event.setDeviceId("door");
    event.setScheduleTimeParam(tuesdayFromTwoToHalfPastTwo());
    // The getter returns a pointer to the event's own list, so push_back changes the event.
    event.getAlarmOutAction()->push_back(out);
    event.getAlarmRecordAction()->push_back(record);
    event.getAlarmPTZAction()->push_back(ptz);
    event.getAlarmOverlayAction()->push_back(overlay);
    return event;
}

// resize fills up with zero bytes, which is how a text of fixed width ends in a body: "door" gets
// 28 of them to reach 32. A text longer than the width would be cut.
std::string padded(std::string text, std::size_t width) {
    text.resize(width);
    return text;
}

/// The schedule and the four actions.
const std::string reaction =
    "\0\0\0\1\0\0\0\2\0\0\0\1\0\0\x1C\x20\0\0\x23\x28"
    "\0\0\0\1\0\0\0\1\0\0\0\2"
    "\0\0\0\1\0\0\0\4\0\0\0\5\0\0\0\x1E\1"
    "\0\0\0\1"s +
    padded("dome", 32) + "\0\0\0\4\0\0\0\6\0\0\0\7\0\0\0\3"s + padded("\xFF\1"s, 10) +
    "\0\0\0\x08"
    "\0\0\0\1\0\0\0\4\0\0\0\1\1\0\0\0\x0A\0\0\0\x14\0\0\0\4Run\0"s;

TEST(AlarmIOEvent, HasABodyWithAllActions) {
    AlarmIOEvent event = withAllActions<AlarmIOEvent>();
    event.setAlarmInId(9);
    event.setAlarmIOEnableFlag(true);
    quenor::ByteWriter out;
    EXPECT_TRUE(writeBinary(event, out));
    // 32 bytes of device, four of alarm input and one flag stand before the 144 bytes of the
    // reaction, 181 in total.
    const std::string body = padded("door", 32) + "\0\0\0\x09\1"s + reaction;
    EXPECT_EQ(out.bytes(), body);

    quenor::ByteReader in(body);
    AlarmIOEvent read;
    EXPECT_TRUE(readBinary(in, read));
    event.getAlarmOutAction()->front().setDeviceId("");  // these don't travel
    event.getAlarmOutAction()->front().setEventTypeId(0);
    event.getAlarmRecordAction()->front().setDeviceId("");
    EXPECT_EQ(read, event);  // the schedule has the event's device

    // Tries the lengths 0 to 180. A body that lacks just its last byte, the zero after "Run", is
    // refused as well.
    for (std::size_t length = 0; length < body.size(); ++length) {
        quenor::ByteReader cut(std::string_view(body).substr(0, length));
        EXPECT_FALSE(readBinary(cut, read)) << length;
    }
    // The failed reads above all had this target, so a reader may not store part of a body before
    // it knows that the rest is there.
    EXPECT_EQ(read, event);
}

TEST(MotionDetectionEvent, HasItsParametersBeforeTheActions) {
    MotionDetectionEvent event = withAllActions<MotionDetectionEvent>();
    event.setCameraId(4);
    DetectionArea area;
    area.setWidth(300);
    event.getMotionDetectionParam()->getDetectionArea()->push_back(area);
    quenor::ByteWriter out;
    EXPECT_TRUE(writeBinary(event, out));
    // The 20 bytes before the reaction are the detection areas: a count of 1 and four numbers, of
    // which the third is the width, 300 or 0x012C.
    EXPECT_EQ(out.bytes(), padded("door", 32) +
                               "\0\0\0\4\0"
                               "\1\1\1\1\0\0\0\0\4\0\0\0\1\xFF\xFF\xFF\xFF\0\0\0\5"
                               "\0\0\0\1\0\0\0\0\0\0\0\0\0\0\x01\x2C\0\0\0\0"s +
                               reaction);
    quenor::ByteReader in(out.bytes());
    EXPECT_TRUE(readBinary(in, event));
    // The helper gave the schedule no camera and its bytes have none; reading hands it the camera
    // of the event.
    EXPECT_EQ(event.getScheduleTimeParam().getCameraId(), 4);
}

const std::string eventXml =
    "<PIRAlarmEvent PIRAlarmEventLEN=\"1\" EventId=\"0\" PolicyId=\"0\" DeviceId=\"door\""
    " CameraId=\"0\" AlarmInterval=\"10\" PIRAlarmEnableFlag=\"1\">\n"
    "\t<ScheduleTimeParam DeviceId=\"door\" CameraId=\"0\">\n"
    "\t\t<ScheduleWeekList>\n"
    "\t\t\t<ScheduleWeek WeekDay=\"2\">\n"
    "\t\t\t\t<ScheduleTimeList>\n"
    "\t\t\t\t\t<ScheduleTime StartTime=\"7200\" EndTime=\"9000\" />\n"
    "\t\t\t\t</ScheduleTimeList>\n"
    "\t\t\t</ScheduleWeek>\n"
    "\t\t</ScheduleWeekList>\n"
    "\t\t<ScheduleTimeSegmentList />\n"
    "\t</ScheduleTimeParam>\n"
    "\t<AlarmOutActionList>\n"
    "\t\t<AlarmOutAction DeviceId=\"siren\" AlarmOutId=\"1\" AlarmOutFlag=\"2\" EventTypeId=\"3\" />\n"
    "\t</AlarmOutActionList>\n"
    "\t<AlarmRecordActionList>\n"
    "\t\t<AlarmRecordAction DeviceId=\"recorder\" CameraId=\"4\" PreRecordTime=\"5\" RecordTime=\"30\" "
    "EventTypeId=\"0\""
    " IsEnableRecordAudio=\"true\" />\n"
    "\t</AlarmRecordActionList>\n"
    "\t<AlarmPTZActionList>\n"
    "\t\t<AlarmPTZAction EventTypeId=\"0\" DeviceId=\"dome\" CameraId=\"4\" ComId=\"6\" PtzId=\"7\""
    " PtzOperationCmd=\"go\" PtzOperationCmdLen=\"2\" Reserve=\"8\" />\n"
    "\t</AlarmPTZActionList>\n"
    "\t<AlarmOverlayActionList>\n"
    "\t\t<AlarmOverlayAction EventTypeId=\"0\" DeviceId=\"\" CameraId=\"4\">\n"
    "\t\t\t<OSDInfo OSDType=\"1\" OSDEnableFlag=\"true\" TopX=\"10\" TopY=\"20\" Info=\"Run\" />\n"
    "\t\t</AlarmOverlayAction>\n"
    "\t</AlarmOverlayActionList>\n"
    "</PIRAlarmEvent>\n";

TEST(AlarmEventXml, WritesAllActionsAndReadsThem) {
    PIRAlarmEvent event = withAllActions<PIRAlarmEvent>();
    // XML 1.0 has no way to write the zero byte of the helper's command, so a readable one takes
    // its place.
    event.getAlarmPTZAction()->front().setPtzOperationCmd("go", 2);
    event.setPIRAlarmEnableFlag(true);
    // An interval of 0 is written as 10, so the event that comes back has 10 and the expected one
    // is changed before the comparison.
    event.setAlarmInterval(0);
    EXPECT_EQ(alarmEventsToXml(std::vector{event}), eventXml);
    std::vector<PIRAlarmEvent> read;
    EXPECT_TRUE(alarmEventsFromXml(eventXml, read));
    event.setAlarmInterval(10);
    EXPECT_EQ(read, std::vector{event});
}

// The same two events have to come out of a bare sequence, out of an element with the events' own
// name, out of one with another name, and out of text with single quotes and a capital True.
TEST(AlarmEventXml, ReadsEventsWithAndWithoutAnElementAroundThem) {
    std::vector<MotionDetectionEventV2> two(2);
    two[0].setCameraId(1);
    two[0].setMotionDetectionEnableFlag(true);
    two[1].setCameraId(2);
    const std::string bare = alarmEventsToXml(two);
    for (
        const std::string& text :
        {bare, "<MotionDetectionEventV2>" + bare + "</MotionDetectionEventV2>", "<Events>" + bare + "</Events>",
         "<MotionDetectionEventV2 CameraId='1' MotionDetectionEnableFlag='True'/><MotionDetectionEventV2 CameraId='2'/>"s}) {
        // Starts with five events, so that a reader that appends or leaves old ones behind is
        // found out.
        std::vector<MotionDetectionEventV2> read(5);
        EXPECT_TRUE(alarmEventsFromXml(text, read)) << text;
        EXPECT_EQ(read, two) << text;
    }
    // No text and an empty list are both valid and mean no events, so the old content goes.
    for (const char* text : {"", "<MotionDetectionEventV2List />"}) {
        std::vector<MotionDetectionEventV2> read = two;
        EXPECT_TRUE(alarmEventsFromXml(text, read));
        EXPECT_TRUE(read.empty());
    }
    // Plain words, an empty element of another name and a tag that is cut off are errors, and the
    // old events stay.
    for (const char* text : {"busy", "<Other />", "<MotionDetectionEventV2"}) {
        std::vector<MotionDetectionEventV2> read = two;
        EXPECT_FALSE(alarmEventsFromXml(text, read));
        EXPECT_EQ(read, two);
    }
}

}  // namespace
}  // namespace vexcore
