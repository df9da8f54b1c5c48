#include "vexcore/archive/RecordPool.h"

#include <gtest/gtest.h>

#include <set>

#include "tests/TempFolder.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;

TEST(RecordPool, GoesOnWhereAnotherProgramIsMakingFiles) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    disk->check();
    RecordPool one(disk, 1000, "NVR"), other(disk, 1000, "NVR");
    ASSERT_TRUE(one.load() && other.load());
    one.plan(1, false);
    one.fill(1);
    const auto held = disk->open(folder / "record/empty/NVR_00001", FileUse::Play);
    ASSERT_NE(held, nullptr);
    other.plan(5, false);
    other.fill(5);
    EXPECT_EQ(other.madeCount(), 5);
    ASSERT_TRUE(one.load());
    EXPECT_EQ(one.excess(), 0);  // or it would delete what the other one records into
    one.plan(1, true);
    EXPECT_EQ(one.excess(), 4);
}

TEST(RecordPool, GivesItsFilesOtherNumbers) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    ASSERT_EQ(disk->check(), Disk::Usable);
    RecordPool pool(disk, 1000, "A");
    ASSERT_TRUE(pool.load());
    const auto names = [&] {
        std::vector<quenor::FolderEntry> files;
        disk->list(folder / "record/empty", files);
        std::set<std::string> found;
        for (const auto& file : files) found.insert(file.name);
        return found;
    };
    using Names = std::set<std::string>;
    EXPECT_TRUE(pool.renumber(2));
    EXPECT_EQ(names(), (Names{"A_00002"}));
    for (const char* name : {"A_1", "A_5", "A_9", "B_7"}) disk->clear(folder / "record/empty/" + name, 1000);
    EXPECT_TRUE(pool.renumber(4));
    EXPECT_EQ(names(), (Names{"A_1", "A_00002", "A_00003", "A_00004", "B_7"}));
    EXPECT_FALSE(pool.renumber(3));
    EXPECT_TRUE(pool.renumber(8));
    EXPECT_EQ(names(), (Names{"A_1", "A_00002", "A_00003", "A_00008", "B_7"}));
    EXPECT_EQ(pool.madeCount(), 8);
}
