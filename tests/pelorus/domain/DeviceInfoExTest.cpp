#include "pelorus/messages/DeviceInfoEx.h"

#include <gtest/gtest.h>

namespace pelorus {
namespace {

TEST(DeviceInfoEx, KnowsWhereTheDeviceIsReached) {
    DeviceInfoEx device;
    EXPECT_EQ(device.getDeviceAccessAddr(), InetAddr());
    device.setDeviceAddr(InetAddr().setIP("fe80::1").setPORT(8000).setIPProtoVer(2));
    EXPECT_EQ(device.getDeviceAccessAddr(), device.getDeviceAddr());
    device.setRouterMappingEnableFlag(true).setRouterAddr("10.0.0.1").setRouterMappingControlPort(9000);
    EXPECT_EQ(device.getDeviceAccessAddr(), InetAddr().setIP("10.0.0.1").setPORT(9000).setIPProtoVer(1));
}

}  // namespace
}  // namespace pelorus
