/*
 * Checks how records travel as XML text: createXmlString() writes a record or a list, and
 * parseXmlString() fills one from text and tells by its result whether it could. newYear2010() and
 * newYearXml are the same moment in both forms, so that one can be held against the other. A
 * reading that succeeds starts from default values, not from what the record held before, and one
 * that fails changes nothing. The comparison of times has a test of its own, since it passes over
 * fields that the text carries.
 */
#include "vexcore/domain/RecordXml.h"

#include <gtest/gtest.h>

#include <array>

#include "base/xml/MaskSecrets.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/HostNetwork.h"
#include "vexcore/PTZTimer.h"
#include "vexcore/TimeStruct.h"
#include "vexcore/VideoOSDFont.h"
#include "vexcore/domain/SecretNames.h"

namespace vexcore {
namespace {

TimeStruct newYear2010() {
    TimeStruct time;
    time.setTimeZone(-8);
    time.setYear(2010);
    time.setMonth(1);
    time.setDay(1);
    time.setDayOfWeek(5);
    time.setMilliseconds(999);
    return time;
}

// Attribute order, quotes, the space before the slash and the final line break all count, because
// the tests compare this text as a whole.
const char* const newYearXml =
    "<TimeStruct TimeZone=\"-8\" DaylightSavingTime=\"0\" Year=\"2010\" Month=\"1\" Day=\"1\" DayOfWeek=\"5\" "
    "Hour=\"0\""
    " Minute=\"0\" Second=\"0\" Milliseconds=\"999\" />\n";

TEST(TimeStruct, ComparesFromTheYearToTheSecond) {
    const TimeStruct time = newYear2010();
    // Time zone, day of week and milliseconds stay unset here, and the two must still be equal:
    // neither == nor < looks at them.
    TimeStruct same;
    same.setYear(2010);
    same.setMonth(1);
    same.setDay(1);
    EXPECT_TRUE(time == same && !(time < same) && !(same < time));

    bool (TimeStruct::*const setters[])(std::uint16_t) = {&TimeStruct::setYear,   &TimeStruct::setMonth,
                                                          &TimeStruct::setDay,    &TimeStruct::setHour,
                                                          &TimeStruct::setMinute, &TimeStruct::setSecond};
    // Each round raises one field of 2010-01-01 to 65535 and expects the result below that of the
    // round before. A year of 65535 with month 1 is below 65535 with month 65535, and 2010 with
    // month 65535 is below the year 65535.
    TimeStruct before;
    before.setYear(65535);
    before.setMonth(65535);
    for (const auto set : setters) {  // each counts for more than all behind it
        TimeStruct later = time;
        (later.*set)(65535);
        EXPECT_TRUE(time < later && !(later < time) && !(time == later));
        EXPECT_TRUE(later < before);
        before = later;
    }
}

TEST(RecordXml, MeansTheFirstCameraWhereADeviceNamesNone) {
    VideoOSDFont font;
    PTZTimer timer;
    ASSERT_TRUE(parseXmlString("<OSDFont FontID='2'/>", font) && parseXmlString("<PTZTimerParam/>", timer));
    EXPECT_EQ(font.getCameraID(), 1);
    EXPECT_EQ(font.getStreamID(), 1);
    EXPECT_EQ(timer.getCameraId(), 1);
}

TEST(RecordXml, WritesBlackOnWhiteWhereADeviceTellsNoColours) {
    VideoOSDFont font;
    ASSERT_TRUE(parseXmlString("<OSDFont FontID='2'/>", font));
    // The eight numbers are two colours of four each. Without colour attributes the first is 0, 0,
    // 0 and the second 255, 255, 255, both with 100 as their last number.
    std::array<int, 8> colours{};
    auto& [red, green, blue, alpha, red1, green1, blue1, alpha1] = colours;
    font.getFontColorRGB(red, green, blue, alpha, red1, green1, blue1, alpha1);
    EXPECT_EQ(colours, (std::array{0, 0, 0, 100, 255, 255, 255, 100}));
}

TEST(RecordXml, HidesSecretsInATrace) {
    DeviceInfoEx device;
    device.setPassword("wonderland");
    const std::string text = createXmlString(device);
    // The written text does hold the password as it is, so whoever traces it has to pass it
    // through maskSecrets() first.
    EXPECT_NE(text.find("wonderland"), std::string::npos);
    EXPECT_EQ(quenor::maskSecrets(text, secretNames()).find("wonderland"), std::string::npos);
}

TEST(RecordXml, WritesAndReadsATime) {
    EXPECT_EQ(createXmlString(newYear2010()), newYearXml);
    TimeStruct time;
    EXPECT_TRUE(parseXmlString(newYearXml, time));
    EXPECT_EQ(createXmlString(time), newYearXml);

    // Elements of another name before the record, unknown attributes and children are passed over.
    // The record still holds 2010 from above, and its month and milliseconds must fall back to
    // their defaults instead of staying.
    EXPECT_TRUE(parseXmlString("<Other /><TimeStruct Second='7' Year='2011' Foreign='1'><Child /></TimeStruct>", time));
    TimeStruct expected;
    expected.setYear(2011);
    expected.setSecond(7);
    // Comparing the texts also covers the fields that == ignores.
    EXPECT_EQ(createXmlString(time), createXmlString(expected));
}

TEST(RecordXml, LeavesTheRecordAloneWhenItCannotRead) {
    TimeStruct time = newYear2010();
    std::vector<TimeStruct> times = {time};
    // In turn: nothing at all, an element that is never closed, an element of another name, and
    // text without markup. A list fails on them just as a single record does and keeps its one
    // entry.
    for (const char* text : {"", "<TimeStruct Year='1'", "<Time Year='1' />", "no XML"}) {
        EXPECT_FALSE(parseXmlString(text, time)) << text;
        EXPECT_FALSE(parseXmlString(text, times)) << text;
    }
    EXPECT_EQ(createXmlString(time), newYearXml);
    EXPECT_EQ(times.size(), 1u);
}

TEST(RecordXml, TakesLongTextsAsTheSettersDo) {
    const std::string text(60, 'x');
    DeviceInfoEx device;
    EXPECT_TRUE(parseXmlString("<DeviceInfoEx UserID='" + text + "' RouterAddr='" + text + "' />", device));
    // The two setters treat 60 characters differently: the user ID is cut to its first 32, while
    // the router address is refused and stays empty.
    EXPECT_EQ(device.getUserID(), text.substr(0, 32));
    EXPECT_STREQ(device.getRouterAddr(), "");
}

TEST(RecordXml, WritesAndReadsAListOfHostNetworks) {
    HostNetwork network;
    EXPECT_TRUE(network.setDeviceId("camera") && network.setAutoGetDNSFlag(true) && network.setLocalIp("10.0.0.7"));
    EXPECT_TRUE(network.setControlPort(8000) && network.setIPProtoVer(2) && network.setAdapterType(3));
    const std::string text =
        "<HostNetWorkList>\n"
        "\t<HostNetWork DeviceId=\"camera\" NetId=\"0\" AutoGetIpFlag=\"false\" LocalIp=\"10.0.0.7\" "
        "LocalSubnetMask=\"\""
        " Gateway=\"\" AutoGetDNSFlag=\"true\" PrimaryDNSIp=\"\" SpareDNSIp=\"\" ControlPort=\"8000\" "
        "RegisterPort=\"0\""
        " HttpPort=\"0\" IPProtoVer=\"2\" />\n"
        "</HostNetWorkList>\n";
    EXPECT_EQ(createXmlString(std::vector{network}), text);

    std::vector<HostNetwork> read;
    EXPECT_TRUE(parseXmlString(text, read));
    // The adapter type isn't among the attributes, so a record that was read has 1 here and not
    // the 3 that was set.
    network.setAdapterType(1);  // doesn't travel
    EXPECT_EQ(read, std::vector{network});

    // The new list replaces the one read before, and the foreign child makes no entry. The port is
    // kept in 16 bits: 70000 - 65536 = 4464.
    EXPECT_TRUE(
        parseXmlString("<HostNetWorkList><Foreign /><HostNetWork ControlPort='70000' /></HostNetWorkList>", read));
    network.reset();
    network.setControlPort(4464);
    EXPECT_EQ(read, std::vector{network});

    // A list without entries is a valid reading, unlike text that can't be read, and empties the
    // vector.
    EXPECT_TRUE(parseXmlString("<HostNetWorkList />", read));
    EXPECT_TRUE(read.empty());
}

}  // namespace
}  // namespace vexcore
