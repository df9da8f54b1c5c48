/*
 * Sends datagrams to multicast groups between sockets on separate adapters and checks which
 * adapter each one leaves by and arrives at. The tests go on only where isInNamespace() agrees,
 * because they rely on the adapters and addresses that twoAdapters describes. Receivers bind and
 * join with bindMulticast(); senders bind to an adapter's address first and then join, which
 * settles the way out. The last test checks the lists of adapters that such choices can be made
 * from.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/net/AddressTool.h"
#include "base/net/NetInterfaceTool.h"
#include "base/net/QNSocket.h"
#include "tests/OwnNamespace.h"
#include "tests/TwoNetworks.h"

namespace quenor {
namespace {

class MulticastTest : public testing::TestWithParam<IPVersion> {
protected:
    static std::string address(int adapter) {
        const std::string number = std::to_string(adapter);
        return GetParam() == IPVersion::v6 ? "fd00:" + number + "::1" : "10.1." + number + ".1";
    }
    const Endpoint group_{GetParam() == IPVersion::v6 ? "ff12::1" : "234.5.6.7", 31001, GetParam()};
};

INSTANTIATE_TEST_SUITE_P(, MulticastTest, testing::Values(IPVersion::v4, IPVersion::v6),
                         [](const auto& test) { return test.param == IPVersion::v6 ? "IPv6" : "IPv4"; });

TEST_P(MulticastTest, EachAdapterHasItsOwnMember) {
    if (!isInNamespace(twoAdapters)) return;
    QNSocket receivers[]{{GetParam(), SocketType::datagram}, {GetParam(), SocketType::datagram}};
    QNSocket bystander(GetParam(), SocketType::datagram);
    // This socket shares the group's port but never joins. On Linux a socket bound to any address
    // gets by default what other sockets on the computer have joined, so the last line of the test
    // checks that this is switched off. Without address reuse the receivers couldn't bind to the
    // same port.
    ASSERT_TRUE(bystander.open() && bystander.setReuseAddress(true));
    ASSERT_TRUE(bystander.bind(Endpoint::any(GetParam(), group_.port)));
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(receivers[i].open() && receivers[i].bindMulticast(group_, address(i)));

    for (int i = 0; i < 2; ++i) {
        QNSocket sender(GetParam(), SocketType::datagram);
        // No adapter is named when joining: the address the sender is bound to has to decide it.
        ASSERT_TRUE(sender.open() && sender.bind({address(i), 0, GetParam()}) && sender.joinMulticastGroup(group_));
        ASSERT_EQ(sender.sendTo("search", 6, group_), 6);
        char data[16];
        Endpoint from;
        EXPECT_EQ(receivers[i].recvFrom(data, sizeof data, &from, 5000), 6);
        // The sender was bound to port 0, so its real port is known only from getLocalAddress().
        EXPECT_EQ(from, *sender.getLocalAddress());
        // For IPv6 the system asks only whether a socket has joined, not where.
        const int other = receivers[1 - i].recvFrom(data, sizeof data, &from, 100);
        // The read above also takes the IPv6 copy out of the other receiver's queue. Left there,
        // it would be the first thing that receiver gets in the second round, with the wrong
        // sender.
        EXPECT_EQ(other, GetParam() == IPVersion::v6 ? 6 : QNSocket::timedOut);
    }
    char data[16];
    EXPECT_EQ(bystander.recvFrom(data, sizeof data, nullptr, 0), QNSocket::timedOut);
}

TEST(MulticastRouteTest, AnAddressOfTheOtherVersionNamesItsAdapterToo) {
    if (!isInNamespace(twoAdapters)) return;
    const Endpoint group{"ff12::1", 31001, IPVersion::v6};
    QNSocket receiver(IPVersion::v6, SocketType::datagram), sender(IPVersion::v6, SocketType::datagram);
    ASSERT_TRUE(receiver.open() && receiver.bindMulticast(group, "10.1.1.1"));
    ASSERT_TRUE(sender.open() && sender.bind({"fd00:1::1", 0, IPVersion::v6}) && sender.joinMulticastGroup(group));
    EXPECT_EQ(sender.sendTo("search", 6, group), 6);
    char data[16];
    EXPECT_EQ(receiver.recvFrom(data, sizeof data, nullptr, 5000), 6);
}

TEST(MulticastRouteTest, WithoutOneTheFirstEthernetAdapterIsTaken) {
    if (!isInNamespace(twoAdapters)) return;
    const Endpoint group{"234.5.6.7", 31001};
    QNSocket socket(IPVersion::v4, SocketType::datagram), receiver(IPVersion::v4, SocketType::datagram);
    ASSERT_TRUE(receiver.open() && receiver.bindMulticast(group, "10.1.0.1"));
    ASSERT_TRUE(socket.open());
    // No adapter has this address, so joining fails rather than falling back to another one; the
    // socket stays usable for the next step.
    EXPECT_FALSE(socket.joinMulticastGroup(group, "10.9.9.9"));
    ASSERT_TRUE(socket.bindMulticast(group));
    EXPECT_EQ(socket.sendTo("search", 6, group), 6);
    char data[16];
    EXPECT_EQ(receiver.recvFrom(data, sizeof data, nullptr, 5000), 6);
}

TEST(AdapterListTest, NamesEthernetAdaptersWithTheirAddresses) {
    if (!isInNamespace(twoAdapters)) return;
    const auto names = NetInterfaceTool::getAdapterNames();
    for (const char* name : {"cam0", "cam1", "far0", "far1"}) EXPECT_EQ(std::ranges::count(names, name), 1) << name;
    EXPECT_EQ(std::ranges::count(names, "lo"), 0);
    EXPECT_EQ(NetInterfaceTool::getAdapterIPList("cam1"), std::vector<std::string>{"10.1.1.1"});
    // An adapter without an IPv4 address is still listed by name, but gives no addresses and is
    // missing from getNetInterfaces() below. The loopback adapter is left out of each list.
    EXPECT_TRUE(NetInterfaceTool::getAdapterIPList("far1").empty());
    EXPECT_TRUE(NetInterfaceTool::getAdapterIPList("lo").empty());
    EXPECT_EQ(NetInterfaceTool::getNetInterfaces(),
              (std::vector<NetInterface>{{"10.1.0.1", "cam0"}, {"10.1.1.1", "cam1"}}));
    EXPECT_EQ(localAddresses(IPVersion::v4), (std::vector<std::string>{"10.1.0.1", "10.1.1.1"}));
}

}  // namespace
}  // namespace quenor
