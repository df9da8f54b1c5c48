#include "vexcore/central/Announcement.h"

#include <gtest/gtest.h>

#include "tests/vexcore/central/Announcements.h"

namespace vexcore {
namespace {

KnownDevice read(const std::string& command, KnownDevice known = {}) {
    Announcement announcement;
    EXPECT_EQ(announcement.read(command), 0);
    announcement.copyTo(known);
    known.setAddress({"10.0.0.5", 4711, quenor::IPVersion::v4});
    return known;
}

}  // namespace

TEST(AnnouncementTest, ReadsEachFormAndKeepsWhatItDoesNotCarry) {
    KnownDevice known = read(inBytes("CAM-1"));
    EXPECT_STREQ(known.info.getManufacturerName(), "Maker & Sons");
    EXPECT_EQ(known.info.getAlarmInNum(), 8);
    EXPECT_EQ(known.info.getRS485Num(), 6);
    EXPECT_EQ(known.info.getState(), 2U);

    known = read(withNetwork("CAM-1"), read(asSummary("CAM-1", "Yard"), known));
    const NetVideoDeviceInfo found = known.toFoundDevice();
    EXPECT_STREQ(known.info.getDeviceName(), "Yard");
    EXPECT_STREQ(found.getDeviceId(), "CAM-1");
    EXPECT_STREQ(found.getLocalIp(), "10.0.0.5") << "where it was heard";
    EXPECT_STREQ(found.getSubnetMask(), "255.255.0.0");
    EXPECT_STREQ(found.getGateway(), "192.0.2.254");
    EXPECT_STREQ(found.getPreferredDNSIp(), "192.0.2.53");
    EXPECT_EQ(found.getControlPort(), 8000);
    EXPECT_EQ(found.getHttpPort(), 80);
    EXPECT_STREQ(found.getVersion().getSoftwareVer(), "2.1");
    EXPECT_STREQ(found.getManufacturerId(), "MAKER");
    EXPECT_STREQ(found.getProductModel(), "Dome 4");

    known = read(inXml("CAM-1", "Gate", 9000, "<CameraDevcieList><CameraDevice CameraId=\"3\"/></CameraDevcieList>"));
    EXPECT_STREQ(known.info.getDeviceName(), "Gate");
    EXPECT_EQ(known.info.getDevicePort(), 9000);
    EXPECT_EQ(known.info.getCameraDeviceList()->size(), 1U);
}

TEST(AnnouncementTest, RefusesMoreCamerasThanADeviceHas) {
    std::string cameras;
    for (int i = 0; i < 1024; ++i) cameras += "<CameraDevice/>";
    const auto announce = [](const std::string& all) {
        return Announcement().read(inXml("CAM-1", "Gate", 1, "<CameraDevcieList>" + all + "</CameraDevcieList>"));
    };
    EXPECT_EQ(announce(cameras), 0);
    EXPECT_EQ(announce(cameras + "<CameraDevice/>"), -404);
}

TEST(AnnouncementTest, RefusesWhatIsNone) {
    const std::string whole = inBytes("CAM-1");
    const struct {
        std::string command;
        int result;
    } cases[] = {
        {"", -404},
        {whole.substr(0, 75), -404},
        {whole.substr(0, 76 + 209), -404},
        {inBytes(""), -404},
        {inXml(""), -404},
        {buildCommand(20, "<DeviceInfo DeviceID=\"CAM-1\"/>"), -404},
        {buildCommand(23, "no XML"), -404},
        {buildCommand(401, asSummary("CAM-1").substr(76, 200)), -404},
        {buildCommand(401, std::string(109, '\0') + number(12, 2) + std::string(480, 'x')), -401},
        {buildCommand(21, ""), -401},
    };
    for (const auto& [command, result] : cases) EXPECT_EQ(Announcement().read(command), result) << command;
}

}  // namespace vexcore
