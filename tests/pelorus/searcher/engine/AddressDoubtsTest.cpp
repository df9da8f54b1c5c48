/*
 * Checks which doubts findAddressDoubts raises about an address, mask and gateway, with one
 * doubtful value at a time.
 */
#include "pelorus/searcher/engine/AddressDoubts.h"

#include <gtest/gtest.h>

namespace pelorus {
namespace {

using Doubts = std::vector<AddressDoubt>;

Doubts find(const char* address, const char* mask, const char* gateway) {
    return findAddressDoubts(HostNetwork().setLocalIp(address).setLocalSubnetMask(mask).setGateway(gateway));
}

}  // namespace

TEST(AddressDoubtsTest, NamesWhatWouldPutADeviceOutOfReach) {
    EXPECT_EQ(find("10.0.0.5", "255.255.255.0", "10.0.0.1"), Doubts());
    EXPECT_EQ(find("10.0.255.5", "255.0.0.0", "10.200.0.0"), Doubts());
    for (const char* mask : {"1.2.3.4", "0.0.0.0", "255.0.255.0", "0.0.0.255"}) {
        EXPECT_EQ(find("10.0.0.5", mask, "10.0.0.1"), Doubts({{"msg_DoubtfulMask", mask}}));
    }
    for (const char* gateway : {"255.255.255.255", "10.0.1.1", "10.0.0.0", "10.0.0.255"}) {
        EXPECT_EQ(find("10.0.0.5", "255.255.255.0", gateway), Doubts({{"msg_DoubtfulGateway", gateway}}));
    }
    EXPECT_EQ(find("10.0.0.255", "255.255.255.0", "10.0.0.1"), Doubts({{"msg_DoubtfulIP", "10.0.0.255"}}));
}

}  // namespace pelorus
