#include "vexcore/appliance/FileLockConfigureParser.h"

#include <gtest/gtest.h>

#include "base/Settings.h"
#include "tests/TempFolder.h"

using namespace vexcore;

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
