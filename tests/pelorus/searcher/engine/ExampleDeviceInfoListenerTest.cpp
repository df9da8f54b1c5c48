/*
 * Checks that ExampleDeviceInfoListener turns reports of both kinds into one list, renames models
 * and signals when there is something to take.
 */
#include "pelorus/searcher/engine/ExampleDeviceInfoListener.h"

#include <gtest/gtest.h>

namespace pelorus {

TEST(ExampleDeviceInfoListenerTest, KeepsWhatIsFoundUntilItIsTaken) {
    int calls = 0;
    ExampleDeviceInfoListener listener([&] { ++calls; });
    // The whole model name has to match: "X-200" is replaced, "X-2000" below stays.
    listener.setModelReplacement("X-200", "Entrance camera");
    const auto summary = DeviceSummaryInfo()
                             .setDeviceId("A")
                             .setDeviceType(5)
                             .setDeviceIP("10.0.0.9")
                             .setDevicePort(30001)
                             .setProductModel("X-200")
                             .setSoftWareInfo("1.2")
                             .setHardWareInfo("H3");
    const auto other = FoundDeviceInfo().setDeviceId("B").setProductModel("X-2000");
    listener.onDeviceDiscovered(summary);
    listener.onDeviceFound(other);
    listener.onDeviceFound(FoundDeviceInfo().setDeviceId("C"));
    // Three reports, one call: the signal comes when the empty list gets its first device, not for
    // those that follow. C, which has no product model, is missing from the list below.
    EXPECT_EQ(calls, 1);

    const auto expected = FoundDeviceInfo()
                              .setDeviceId("A")
                              .setDeviceType(5)
                              .setIp("10.0.0.9")
                              .setControlPort(30001)
                              .setVersion(Version().setSoftwareVer("1.2").setHardwareVer("H3"))
                              .setProductModel("Entrance camera");
    // Devices come in the order of their reports, and taking them empties the list, so the next
    // report signals again.
    EXPECT_EQ(listener.takeDevices(), (std::vector{expected, other}));
    EXPECT_TRUE(listener.takeDevices().empty());
    listener.onDeviceFound(other);
    EXPECT_EQ(calls, 2);
}

}  // namespace pelorus
