#include <gtest/gtest.h>

#include <string>

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/RS485Device.h"
#include "vexcore/ScheduleTimeParam.h"

namespace vexcore {
namespace {

using namespace std::string_literals;

std::vector<RS485Device> twoPorts() {
    std::vector<RS485Device> ports(2);
    ports[0].setComId(-2);
    ports[0].setComName("PTZ");
    ports[0].setBaudRate(0x01020304);
    ports[1].setComName("a name of thirty-two characters.");
    ports[1].setStopBits(1);
    ports[1].setParity(2);
    ports[1].setFlowControl(3);
    return ports;
}

/// Four bytes for the count and 56 for each port.
const std::string twoPortsBody =
    "\0\0\0\2"
    "\xFF\xFF\xFF\xFE"
    "PTZ\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    "\1\2\3\4"
    "\0\0\0\x08"
    "\0\0\0\0"
    "\0\0\0\0"
    "\0\0\0\1"
    "\0\0\0\0"
    "a name of thirty-two characters."
    "\0\0\x25\x80"
    "\0\0\0\x08"
    "\0\0\0\1"
    "\0\0\0\2"
    "\0\0\0\3"s;

TEST(RecordBody, WritesAndReadsAListOfPorts) {
    quenor::ByteWriter out;
    EXPECT_TRUE(writeBinary(twoPorts(), out));
    EXPECT_EQ(out.bytes().size(), 4u + 2 * 56);
    EXPECT_EQ(out.bytes(), twoPortsBody);

    const std::string body = twoPortsBody + "more";
    quenor::ByteReader in(body);
    std::vector<RS485Device> ports(5);
    EXPECT_TRUE(readBinary(in, ports));
    EXPECT_EQ(ports, twoPorts());
    EXPECT_EQ(in.left(), 4u);
}

TEST(RecordBody, LeavesTheListAloneWhenTheBodyIsDamaged) {
    std::vector<std::string> bodies = {"\xFF\xFF\xFF\xFF"s + twoPortsBody.substr(4),
                                       "\0\0\0\3"s + twoPortsBody.substr(4)};
    for (std::size_t length = 0; length < twoPortsBody.size(); ++length)
        bodies.push_back(twoPortsBody.substr(0, length));
    for (const std::string& body : bodies) {
        quenor::ByteReader in(body);
        std::vector<RS485Device> ports = twoPorts();
        EXPECT_FALSE(readBinary(in, ports)) << body.size();
        EXPECT_EQ(ports, twoPorts());
        EXPECT_EQ(in.left(), body.size());
    }
}

TEST(RecordBody, HoldsTheStructsInsideAStruct) {
    ScheduleTime span;
    span.setStartTime(7200);
    span.setEndTime(9000);
    ScheduleWeek day;
    day.setWeekDay(2);
    day.setScheduleTimeList({span});
    ScheduleTimeParam schedule;
    schedule.setScheduleWeekList({day});
    quenor::ByteWriter out;
    EXPECT_TRUE(writeBinary(schedule, out));
    EXPECT_EQ(out.bytes(),
              "\0\0\0\1"
              "\0\0\0\2"
              "\0\0\0\1"
              "\0\0\x1C\x20"
              "\0\0\x23\x28"s);
    quenor::ByteReader in(out.bytes());
    ScheduleTimeParam read;
    EXPECT_TRUE(readBinary(in, read));
    EXPECT_EQ(read, schedule);
}

TEST(RecordBody, IsRefusedForARecordWithoutOne) {
    quenor::ByteWriter out;
    EXPECT_FALSE(writeBinary(DeviceInfoEx(), out));
}

}  // namespace
}  // namespace vexcore
