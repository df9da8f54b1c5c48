#include "vexcore/archive/StorageParams.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/TempFolder.h"

TEST(StorageParams, KeepWhatTheFileLeavesOut) {
    const TempFolder folder;
    vexcore::StorageParams params;
    EXPECT_FALSE(params.load(folder / "missing"));
    std::ofstream(folder / "ini") << "# RecordFileUsePercent=1\r\n RecordFileUsePercent = 90 \r\n"
                                     "RecordFileUsePercent=50\nRecordFileUseMode=-1\nother\n";
    EXPECT_TRUE(params.load(folder / "ini"));
    EXPECT_EQ(params.fileUsePercent, 90);
    EXPECT_TRUE(params.takesRandomFile());
    EXPECT_EQ(params.threadInterval, 1000);
    std::ofstream(folder / "ini") << " IndexReadTimeout = 7 \nRecordReadTimeout=8\nDualDiskStoragePolicy=1\n"
                                     "DiskReferenceCountLimit=nothing\n";
    EXPECT_TRUE(params.load(folder / "ini"));
    EXPECT_EQ(params.indexReadTimeout, 7);
    EXPECT_EQ(params.recordReadTimeout, 8);
    EXPECT_EQ(params.dualDiskStoragePolicy, 1);
    EXPECT_EQ(params.diskReferenceCountLimit, 0);
    EXPECT_EQ(params.fileUsePercent, 90) << "what was read before stays";
    EXPECT_EQ(params.limitOf(1000), 900);
}
