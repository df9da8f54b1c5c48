#include "vexcore/appliance/DeviceSequenceMapManager.h"

#include <gtest/gtest.h>

using namespace vexcore;

TEST(DeviceSequenceMapManager, KeepsTheHalvesAlike) {
    DeviceSequenceMapManager halves;
    for (const char* device : {"A", "B", "C", "A"}) halves.updateDevice(device, 1, true);
    EXPECT_EQ(halves.getCount(), 3);
    EXPECT_EQ(halves.getSequence("A", 1), 1);
    EXPECT_EQ(halves.getSequence("B", 1), 2);
    EXPECT_EQ(halves.getSequence("C", 1), 1);
    halves.updateDevice("B", 1, false);
    EXPECT_EQ(halves.getSequence("A", 1), 2);
    EXPECT_EQ(halves.getSequence("B", 1), -1);
}
