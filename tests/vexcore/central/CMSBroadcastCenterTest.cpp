#include "vexcore/CMSBroadcastCenter.h"

#include <gtest/gtest.h>

#include <future>

#include "base/net/QNSocket.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/central/Announcements.h"
#include "vexcore/DeviceAccessParam.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/InetAddr.h"

namespace vexcore {

TEST(CMSBroadcastCenterTest, HearsWhoAnnouncesItselfToEverybody) {
    if (!quenor::isInNamespace(R"(
            ip link add cam0 type veth peer name far0
            ip address add 10.1.0.1/24 brd + dev cam0
            ip link set cam0 up
            ip link set far0 up)")) {
        return;
    }
    CMSBroadcastCenter center;
    DeviceSummaryInfo device;
    DeviceAccessParam access;
    EXPECT_EQ(center.recvBroadcast(device, access), -503);
    ASSERT_EQ(center.open(InetAddr()), 0);
    EXPECT_EQ(center.open(InetAddr()), -505);

    quenor::QNSocket sender(quenor::IPVersion::v4, quenor::SocketType::datagram);
    ASSERT_TRUE(sender.open() && sender.bind({"10.1.0.1", 0}) && sender.setBroadcast(true));
    for (const std::string& words : {std::string("junk"), inXml("XML"), inBytes("CAM", 5, 8000)}) {
        ASSERT_GT(sender.sendTo(words.data(), int(words.size()), {"10.1.0.255", 30003}), 0);
    }
    ASSERT_EQ(center.recvBroadcast(device, access), 0);
    EXPECT_STREQ(device.getDeviceId(), "CAM");
    EXPECT_EQ(device.getDeviceType(), 5);
    EXPECT_EQ(device.getRS232Num(), 7);
    EXPECT_STREQ(device.getVersion().getSoftwareVer(), "S2.345678901234");
    EXPECT_STREQ(access.getLocalIp(), "10.1.0.1");
    EXPECT_EQ(access.getControlPort(), 8000);
    EXPECT_EQ(access.getHttpPort(), 80);
    EXPECT_EQ(center.recvBroadcast(device, access), -213);

    auto waiting = std::async(std::launch::async, [&] { return center.recvBroadcast(device, access); });
    center.close();
    EXPECT_EQ(waiting.get(), -503);
    EXPECT_EQ(center.open(InetAddr()), 0);
}

}  // namespace vexcore
