/*
 * Checks how text becomes an Endpoint: strictly, by Endpoint::parse() and checkIPAddress(), or
 * with a look-up of names, by resolveAddress(). Tables of good and bad spellings cover the limits
 * of each part, such as 255 for a number and 65535 for a port.
 */
#include "base/net/Endpoint.h"

#include <gtest/gtest.h>

#include "base/net/AddressTool.h"

namespace quenor {
namespace {

std::string parsed(const std::string& text) {
    const auto found = Endpoint::parse(text);
    if (!found) return "none";
    EXPECT_EQ(Endpoint::parse(found->toText()), found->port == 0 ? std::nullopt : found) << text;
    return found->address + " " + std::to_string(found->port);
}

TEST(EndpointTest, ReadsAddressesAndNothingElse) {
    const std::pair<const char*, const char*> cases[] = {
        {"192.168.1.10", "192.168.1.10 0"},
        {"192.168.001.010:8000", "192.168.1.10 8000"},  // people's zeros are no octal numbers
        {"0.0.0.0", "0.0.0.0 0"},
        {"fe80::1", "fe80::1 0"},
        {"FE80::A", "fe80::a 0"},
        {"2001:db8::8:800:200c:417a", "2001:db8::8:800:200c:417a 0"},
        {"[::1]:65535", "::1 65535"},
        {"fe80::1%lo", "fe80::1%lo 0"},
        {"", "none"},
        {"abcd", "none"},
        {"1234", "none"},
        {"1.2.3", "none"},
        {"1.2.3.4.", "none"},
        {"1..2.3", "none"},
        {"1.2.3.4.5", "none"},
        {"256.1.1.1", "none"},
        {"1.2.3.1234", "none"},
        {"1:5.2.3.4", "none"},
        {" 1.2.3.4", "none"},
        {"1.2.3.4:0", "none"},
        {"1.2.3.4:65536", "none"},
        {"1.2.3.4:", "none"},
        {"1.2.3.4:80x", "none"},
        {"[::1", "none"},
        {"[::1]80", "none"},
        {"fe80::1%nosuchadapter", "none"},
        {"host.example", "none"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(parsed(text), expected) << text;
}

TEST(AddressToolTest, ChecksWhatADeviceCanHave) {
    EXPECT_EQ(checkIPAddress("10.0.0.1:8000"), (Endpoint{"10.0.0.1", 8000}));
    EXPECT_EQ(checkIPAddress("::1"), (Endpoint{"::1", 0, IPVersion::v6}));
    EXPECT_EQ(checkIPAddress("255.255.255.254"), (Endpoint{"255.255.255.254"}));
    // A last number of 255 is refused as no single device's address, while 255 elsewhere is fine,
    // as the line before shows.
    EXPECT_FALSE(checkIPAddress("192.168.1.255"));
    EXPECT_FALSE(checkIPAddress(""));
    EXPECT_FALSE(checkIPAddress("cafe"));
}

TEST(AddressToolTest, LooksUpNamesButNeverIncompleteAddresses) {
    const auto local = resolveAddress("localhost");
    ASSERT_TRUE(local);
    // The system decides which version "localhost" resolves to, so either is accepted.
    EXPECT_EQ(local->address, local->version == IPVersion::v6 ? "::1" : "127.0.0.1");
    // Unlike checkIPAddress(), the look-up lets a last number of 255 pass.
    EXPECT_EQ(resolveAddress("10.0.0.255"), (Endpoint{"10.0.0.255"}));
    EXPECT_FALSE(resolveAddress("192.168.1"));
    EXPECT_FALSE(resolveAddress("1234"));
    EXPECT_FALSE(resolveAddress(""));
}

}  // namespace
}  // namespace quenor
