/*
 * Checks how findMediaPlace settles the endpoint for media when the address a device tells is
 * empty, lies behind a router, or lacks the scope of a link-local address. Each case goes through
 * placeOf, which builds a device record from the address that reached it.
 */
#include "vexcore/live/RtpChannel.h"

#include <gtest/gtest.h>

namespace vexcore {
namespace {

using quenor::Endpoint;
using quenor::IPVersion;

Endpoint placeOf(const char* reached, const Endpoint& told, const char* router = "") {
    InetAddr address;
    address.setIP(reached);
    address.setPORT(30001);
    // A colon in the address selects protocol version 2, otherwise 1. A router that isn't empty
    // switches the mapping on as well.
    address.setIPProtoVer(std::string_view(reached).find(':') == std::string_view::npos ? 1 : 2);
    DeviceInfoEx device;
    device.setDeviceAddr(address);
    device.setRouterMappingEnableFlag(*router != '\0');
    device.setRouterAddr(router);
    return findMediaPlace(device, told);
}

}  // namespace

TEST(RtpChannel, FindsThePlaceOfMediaThatTheDeviceKnowsOtherwise) {
    const Endpoint inside{"192.168.0.9", 5004}, ofLink{"fe80::9", 5004, IPVersion::v6};
    EXPECT_EQ(placeOf("10.0.0.5", inside), inside);
    EXPECT_EQ(placeOf("10.0.0.5", {"", 5004}), (Endpoint{"10.0.0.5", 5004}));
    EXPECT_EQ(placeOf("192.168.0.9", inside, "203.0.113.1"), (Endpoint{"203.0.113.1", 5004}));
    // It can't know which of our adapters leads to it.
    EXPECT_EQ(placeOf("fe80::9%lo", ofLink), (Endpoint{"fe80::9%lo", 5004, IPVersion::v6}));
    EXPECT_EQ(placeOf("fe80::9%lo", {"FE80::9", 5004, IPVersion::v6}).address, "FE80::9%lo");
    // fd00::5 brings no scope to borrow, so the told endpoint stays as it is.
    EXPECT_EQ(placeOf("fd00::5", ofLink), ofLink);
}

}  // namespace vexcore
