#include <gtest/gtest.h>

#include <set>

#include "base/Settings.h"
#include "tests/TempFolder.h"
#include "vexcore/AVData.h"
#include "vexcore/disks/LocalDisk.h"
#include "vexcore/storage/RecordDirWriteState.h"
#include "vexcore/storage/RecordPool.h"

using namespace vexcore;

TEST(RecordDirWriteState, AllowsMoreForMoreCameras) {
    const struct {
        int cameras, writes, seconds;
        bool isOver;
    } cases[] = {{1, 4, 4, false},   {1, 5, 1, true},    {1, 1, 20, true},  {16, 24, 4, false},  {16, 25, 1, true},
                 {16, 1, 100, true}, {30, 30, 3, false}, {30, 50, 1, true}, {30, 1, 199, false}, {300, 300, 6, false}};
    for (const auto& [cameras, writes, seconds, isOver] : cases) {
        RecordDirWriteState state;
        state.setLimit(cameras);
        for (int i = 0; i < writes; ++i) state.addSlowWrite(seconds);
        EXPECT_EQ(state.isOverLimit(), isOver) << cameras << " " << writes << " " << seconds;
        state.reset();
        EXPECT_FALSE(state.isOverLimit());
    }
}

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
