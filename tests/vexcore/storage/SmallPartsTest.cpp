#include <gtest/gtest.h>

#include "base/Settings.h"
#include "tests/TempFolder.h"
#include "vexcore/storage/DeviceSequenceMapManager.h"
#include "vexcore/storage/FileLockConfigureParser.h"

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

TEST(FileLockConfigureParser, KeepsTheShare) {
    const TempFolder folder;
    quenor::Settings::instance().programFolder = folder / "";
    FileLockConfigureParser share;
    EXPECT_FALSE(share.load());
    EXPECT_EQ(share.getThreshold(), 0.25);
    EXPECT_TRUE(share.update(40));
    FileLockConfigureParser again;
    EXPECT_TRUE(again.load());
    EXPECT_EQ(again.getThreshold(), 0.4);
    quenor::Settings::instance().programFolder = folder / "missing";
    EXPECT_FALSE(again.update(50));
    EXPECT_EQ(again.getThreshold(), 0.5);
    quenor::Settings::instance().programFolder.clear();
}
