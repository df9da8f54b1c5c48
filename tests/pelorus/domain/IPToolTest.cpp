#include "pelorus/domain/IPTool.h"

#include <gtest/gtest.h>

#include "pelorus/messages/InetAddr.h"

namespace pelorus {

TEST(IPToolTest, FillsARecordAndKeepsItsPort) {
    InetAddr address = InetAddr().setPORT(80);
    EXPECT_TRUE(IPTool().getInetAddr("10.0.0.1:8000", address));
    EXPECT_EQ(address, InetAddr().setIP("10.0.0.1").setPORT(80).setIPProtoVer(1));
    EXPECT_TRUE(IPTool().getInetAddr("fe80::1", address));
    EXPECT_FALSE(IPTool().getInetAddr("", address));
    EXPECT_FALSE(IPTool().getIPbyHostname(nullptr, address));
    EXPECT_EQ(address, InetAddr().setIP("fe80::1").setPORT(80).setIPProtoVer(2));
}

}  // namespace pelorus
