/*
 * Checks the fixed layouts, XML names and comparisons of several device records. The bodies are
 * compared at given offsets, so a field that grows or moves shows up at once. The byte order is
 * not the same everywhere: DeviceSummaryInfo has its numbers with the high byte first,
 * DeviceStateInfo with the low byte first.
 */
#include <gtest/gtest.h>

#include <string>

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/DeviceStateInfo.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/DeviceType.h"
#include "vexcore/TimeZoneParam.h"
#include "vexcore/domain/RecordXml.h"

namespace vexcore {
namespace {

using namespace std::string_literals;

TEST(DeviceSummaryInfo, SplitsALongSoftwareVersionOverItsBody) {
    DeviceSummaryInfo device;
    device.setDeviceName("Gate");
    device.setHardwareDescription(std::string(80, 'h').c_str());
    device.setDeviceType(0x01020304);
    device.setVideoSystem(7);
    device.setReserve4("last");
    Version version;
    version.setHardwareVer("hardware");
    // Has 40 characters. The first 16 fill the field right after the hardware version, up to byte
    // 392, and the other 24, from "g" on, follow at byte 416, behind the video system.
    version.setSoftwareVer("0123456789abcdefghijklmnopqrstuvwxyzABCD");
    device.setVersion(version);
    quenor::ByteWriter out;
    ASSERT_TRUE(writeBinary(device, out));
    const std::string& body = out.bytes();
    ASSERT_EQ(body.size(), 480u);
    EXPECT_EQ(body.substr(0, 5), "Gate\0"s);
    EXPECT_EQ(body.substr(96, 4), "\1\2\3\4");
    // Of the 80 characters 64 are left, and a zero ends them.
    EXPECT_EQ(body.substr(228, 65), std::string(64, 'h') + '\0');
    EXPECT_EQ(body.substr(360, 32),
              "hardware\0\0\0\0\0\0\0\0"
              "0123456789abcdef"s);
    EXPECT_EQ(body.substr(412, 29), "\0\0\0\7ghijklmnopqrstuvwxyzABCD\0"s);
    EXPECT_EQ(body.substr(464), "last\0\0\0\0\0\0\0\0\0\0\0\0"s);

    DeviceSummaryInfo read;
    // The second reader starts one byte late and has 479 bytes, which is too few. The target has
    // to stay at its defaults.
    quenor::ByteReader in(body), cut(std::string_view(body).substr(1));
    EXPECT_FALSE(readBinary(cut, read));
    EXPECT_EQ(read, DeviceSummaryInfo());
    EXPECT_TRUE(readBinary(in, read));
    EXPECT_EQ(read, device);
}

CameraDevice camera(int id) {
    CameraDevice made;
    made.setCameraId(id);
    return made;
}

// Names are compared without letter case, passwords with it.
TEST(DeviceBaseInfo, IsTheSameInOtherLettersAndOrderButNotWithAnotherPassword) {
    DeviceBaseInfo device;
    device.setDeviceName("Gate");
    device.setPassword("secret");
    device.setCameraDeviceList({camera(1), camera(1), camera(2)});
    DeviceBaseInfo other = device;
    other.setDeviceName("GATE");
    other.setCameraDeviceList({camera(2), camera(1), camera(1)});
    EXPECT_EQ(device, other);
    other.setPassword("SECRET");
    EXPECT_FALSE(device == other);
    other = device;
    // Has the same ids but one 1 less and one 2 more. A comparison that just looked for each
    // camera in the other list would take the two for equal, so repeated cameras have to be
    // counted.
    other.setCameraDeviceList({camera(1), camera(2), camera(2)});
    EXPECT_FALSE(device == other);
    other = device;
    other.setRS485Num(1);
    EXPECT_FALSE(device == other);

    DeviceBaseInfo read;
    ASSERT_TRUE(parseXmlString(createXmlString(device), read));
    EXPECT_EQ(read, device);
    // The element is spelled this way in the XML, and a corrected name would no longer match.
    EXPECT_NE(createXmlString(device).find("<CameraDevcieList>"), std::string::npos);
}

TEST(DeviceStateInfo, KeepsItsStateInThirtySevenBytes) {
    DeviceStateInfo state;
    state.setDeviceId("D1");
    state.setDeviceType(5);
    state.setOnlineState(1);
    state.setSearchMode(3);
    // 32 bytes of device id, four of type and one of online state.
    char buffer[37];
    int length = 0;
    ASSERT_TRUE(state.getCommand(buffer, length));
    EXPECT_EQ(std::string(buffer, static_cast<std::size_t>(length)), "D1" + std::string(30, '\0') + "\5\0\0\0\1"s);
    DeviceStateInfo read;
    EXPECT_FALSE(read.parseCommand(buffer, 36));
    EXPECT_TRUE(read.parseCommand(buffer, 37));
    // The search mode isn't among the 37 bytes, so it is set by hand before the comparison.
    read.setSearchMode(3);
    EXPECT_EQ(read, state);
}

// The zone number 210 is written as WebServerPort of a WebParam, and readers rely on those names.
TEST(TimeZoneParam, TravelsUnderTheNamesOfAPort) {
    TimeZoneParam zone;
    zone.setTimeZone(210);
    zone.setBeginTime(7200);
    EXPECT_EQ(
        createXmlString(zone),
        "<WebParam WebServerPort=\"210\" DSTOpenFlag=\"false\" DSTOffset=\"3600\" BeginMonth=\"1\" BeginWeekly=\"1\" "
        "BeginWeekDays=\"0\" BeginTime=\"7200\" EndMonth=\"1\" EndWeekly=\"1\" EndWeekDays=\"0\" EndTime=\"0\" />\n");
    // The numbers are zone ids, not offsets, and several share one: 35, 40 and 45 all give -5. The
    // fractions are quarters, which a float holds exactly, so they can be compared with ==. Ids
    // such as -1 and 301 give 0.
    const std::pair<int, float> offsets[] = {{210, 8}, {193, 5.75F}, {300, 13}, {0, -12}, {35, -5}, {40, -5},
                                             {45, -5}, {50, -4},     {201, 7},  {6, 0},   {301, 0}, {-1, 0}};
    for (const auto& [number, hours] : offsets) EXPECT_EQ(TimeZoneParam::getTimeZoneOffset(number), hours) << number;
}

TEST(DeviceType, NamesTheKindsOfDevices) {
    // The longest names here have twelve characters, and the thirteenth place is for the zero at
    // the end. The function isn't told the size.
    char name[13];
    const std::pair<int, const char*> names[] = {
        {1, "IP CAM"}, {6, "Onvif Device"}, {7, "Unknown Type"}, {-1, "Unknown Type"}};
    for (const auto& [type, expected] : names) {
        DeviceType::translateDeviceTypeName(type, name);
        EXPECT_STREQ(name, expected);
    }
}

}  // namespace
}  // namespace vexcore
