/*
 * Checks a device that may stand behind a router: its defaults, the limits of its texts,
 * assignment from a plain device, and the address it is reached at. That address is the device's
 * own until the mapping flag is set; then host and port come from the router settings.
 */
#include "vexcore/DeviceInfoEx.h"

#include <gtest/gtest.h>

#include <string>

namespace vexcore {
namespace {

// The expectation sits in the helper, so an address whose setter refuses a value fails the test
// that asked for it.
InetAddr address(const char* ip, int port, int version) {
    InetAddr made;
    EXPECT_TRUE(made.setIP(ip) && made.setPORT(static_cast<std::uint16_t>(port)) && made.setIPProtoVer(version));
    return made;
}

TEST(DeviceInfoEx, BeginsWithoutARouter) {
    const DeviceInfoEx device;
    EXPECT_STREQ(device.getUserID(), "");
    EXPECT_EQ(device.getDeviceType(), 1);
    EXPECT_FALSE(device.getRouterMappingEnableFlag());
    EXPECT_EQ(device.getRouterMappingControlPort(), 0);
    EXPECT_EQ(device.getDeviceAddr(), address("", 1, 1));
}

TEST(DeviceInfoEx, CutsItsTextsButRefusesARouterThatIsTooLong) {
    const std::string text(60, 'x');
    DeviceInfoEx device;
    // Both setters return false for 60 characters, yet the user's first 32 are kept, as the check
    // below shows.
    EXPECT_FALSE(device.setUserID(text.c_str()) || device.setPassword(text.c_str()));
    EXPECT_TRUE(device.setPassword(text.substr(0, 20).c_str()) && device.setDeviceID("old"));
    EXPECT_EQ(device.getUserID(), text.substr(0, 32));
    EXPECT_EQ(device.getPassword(), text.substr(0, 20));
    // Source and target overlap: characters 30 and 31 of the text move to its front. A setter that
    // cleared its buffer before copying would end up with nothing.
    EXPECT_TRUE(device.setUserID(device.getUserID() + 30));  // from its own text
    EXPECT_STREQ(device.getUserID(), "xx");
    EXPECT_FALSE(device.setDeviceID(nullptr));
    EXPECT_STREQ(device.getDeviceID(), "old");

    EXPECT_TRUE(device.setRouterAddr(text.substr(0, 48).c_str()));
    // One character more than fits is refused outright, and the 48 from before stay. A shortened
    // address could name another host.
    EXPECT_FALSE(device.setRouterAddr(text.substr(0, 49).c_str()));
    EXPECT_FALSE(device.setRouterAddr(nullptr));
    EXPECT_EQ(device.getRouterAddr(), text.substr(0, 48));
}

TEST(DeviceInfoEx, ForgetsItsRouterWhenItTakesAPlainDevice) {
    DeviceInfo plain;
    plain.setDeviceAddr(address("10.0.0.9", 8000, 1));
    plain.setUserID("admin");
    DeviceInfoEx device;
    device.setRouterMappingEnableFlag(true);
    device.setRouterAddr("10.0.0.1");
    device.setRouterMappingRTCPPort(7);
    // Assigning the base class has to reset the flag, the address and the ports of the router, or
    // the new device would be looked for behind the old one's.
    device = plain;
    DeviceInfoEx expected;
    expected.setDeviceAddr(address("10.0.0.9", 8000, 1));
    expected.setUserID("admin");
    EXPECT_EQ(device, expected);
}

TEST(DeviceInfoEx, KnowsWhereTheDeviceIsReached) {
    const InetAddr own = address("fe80::1", 8000, 2);
    const struct {
        const char* router;  // null: none
        InetAddr expected;
    } cases[] = {
        {nullptr, own},
        {"10.0.0.1", address("10.0.0.1", 9000, 1)},  // the version is that of the router
        {"10.0.0.1:77", address("10.0.0.1", 9000, 1)},
        {"localhost", address("127.0.0.1", 9000, 1)},
        {"192.168.1", address("", 9000, 2)},
        {"", address("", 9000, 2)},
    };
    for (const auto& [router, expected] : cases) {
        DeviceInfoEx device;
        device.setDeviceAddr(own);
        device.setRouterMappingControlPort(9000);
        // setRouterAddr refuses null, so the row without a router also leaves the mapping off.
        device.setRouterMappingEnableFlag(device.setRouterAddr(router));
        const InetAddr found = device.getDeviceAccessAddr();
        // localhost may resolve to the IPv6 loopback address first. The address is compared before
        // the name because a std::string can't be made from the null of the first row.
        if (found == address("::1", 9000, 2) && std::string(router) == "localhost") continue;  // where it has both
        EXPECT_EQ(found, expected) << (router ? router : "no router") << " gives " << found.getIP();
    }
}

TEST(InetAddr, ComparesWithoutLetterCase) {
    EXPECT_EQ(address("FE80::A", 80, 2), address("fe80::a", 80, 2));
    EXPECT_FALSE(address("FE80::A", 80, 2) == address("fe80::a", 81, 2));
    EXPECT_FALSE(address("FE80::A", 80, 2) == address("fe80::a", 80, 1));
}

}  // namespace
}  // namespace vexcore
