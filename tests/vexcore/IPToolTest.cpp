#include "vexcore/IPTool.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/OwnNamespace.h"
#include "vexcore/InetAddr.h"

namespace vexcore {

TEST(IPToolTest, KnowsAddresses) {
    constexpr int none = -7;  // what was there before stays
    const struct {
        const char* text;
        int version;
    } cases[] = {
        {"10.1.1.1", 1},    {"192.168.001.010", 1}, {"10.0.0.1:8000", 1}, {"255.255.255.254", 1},  {"fe80::1", 2},
        {"::", 2},          {"2001:db8::8:0:1", 2}, {"1.2.3.255", none},  {"256.1.1.1", none},     {"1.2.3", none},
        {"1.2.3.4.", none}, {"1:.2.3.4", none},     {"1.2.3.4:0", none},  {"1.2.3.4:65536", none}, {"12345", none},
        {"abcd", none},     {"host.example", none}, {"", none},           {nullptr, none},
    };
    for (const auto& [text, expected] : cases) {
        int version = none;
        EXPECT_EQ(IPTool().checkIPAddress(text, version), expected != none) << (text ? text : "null");
        EXPECT_EQ(version, expected) << (text ? text : "null");
    }
}

TEST(IPToolTest, FillsARecordAndKeepsItsPort) {
    InetAddr address;
    address.setPORT(80);
    EXPECT_TRUE(IPTool().getInetAddr("10.0.0.1:8000", address));
    EXPECT_STREQ(address.getIP(), "10.0.0.1");
    EXPECT_TRUE(IPTool().getInetAddr("fe80::1", address));
    EXPECT_EQ(address.getIPProtoVer(), 2);
    EXPECT_FALSE(IPTool().getInetAddr("192.168.1", address));
    EXPECT_FALSE(IPTool().getIPbyHostname(nullptr, address));
    EXPECT_STREQ(address.getIP(), "fe80::1");
    EXPECT_EQ(address.getPORT(), 80);
}

TEST(IPToolTest, ListsTheAddressesOfThisComputer) {
    if (!quenor::isInNamespace("ip link add cam0 type veth peer name far0\n"
                               "for n in 1 2; do ip address add 10.1.0.$n/24 dev cam0; done\n"
                               "ip address add fd00::1/64 dev cam0 nodad\nip address add fd00::2/64 dev cam0 nodad\n"
                               "ip link set cam0 up"))
        return;
    IPTool tool;
    char text[49] = "untouched";
    EXPECT_FALSE(tool.getEnumIP(0, text));
    ASSERT_TRUE(tool.enumIPList(1));
    EXPECT_EQ(tool.getEnumIPNum(), 2);
    for (const int index : {-1, 2}) EXPECT_FALSE(tool.getEnumIP(index, text));
    EXPECT_FALSE(tool.getEnumIP(0, nullptr));
    EXPECT_FALSE(tool.getLocalIP(3, text));
    EXPECT_STREQ(text, "untouched");
    EXPECT_TRUE(tool.getLocalIP(1, text));
    EXPECT_STREQ(text, "10.1.0.2") << "the last one";
    EXPECT_TRUE(tool.getLocalIP(2, text));
    char first[49] = "";
    EXPECT_TRUE(tool.getEnumIP(0, first));
    EXPECT_STREQ(text, first);
}

}  // namespace vexcore
