#include "vexcore/archive/RecordPool.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "tests/TempFolder.h"
#include "vexcore/archive/RecordNames.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;

TEST(RecordPool, GoesOnWhereAnotherProgramIsMakingFiles) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    disk->check();
    RecordPool one(disk, 1000, "NVR"), other(disk, 1000, "NVR");
    ASSERT_TRUE(one.load() && other.load());
    one.plan(1);
    one.fill(1);
    const auto held = disk->open(folder / "record/empty/NVR_00001", FileUse::Play);
    ASSERT_NE(held, nullptr);
    other.plan(5);
    other.fill(5);
    EXPECT_EQ(other.madeCount(), 5);
    ASSERT_TRUE(one.load());
    const std::string last = folder / "record/empty/NVR_00005";
    EXPECT_TRUE(disk->open(last, FileUse::Alone) != nullptr && one.isWritable());
    EXPECT_EQ(one.excess(), 0);  // or it would delete what the other one records into
    one.reduce(1, 3);
    EXPECT_EQ(one.excess(), 3);
}

/// Otherwise the disk would count as failed, or a recording go.
TEST(RecordPool, TakesTheNextFileWhereAnotherProgramIsTakingOne) {
    struct SharedDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        bool move(const std::string& from, const std::string& to) override {
            const auto other = isBusy ? open(from, FileUse::Alone) : nullptr;
            isBusy = false;
            return LocalDisk::move(from, to);
        }
        bool isBusy = true;
    };
    const TempFolder folder;
    const auto disk = std::make_shared<SharedDisk>(folder / "");
    ASSERT_EQ(disk->check(), Disk::Usable);
    RecordPool pool(disk, 1000, "NVR");
    ASSERT_TRUE(pool.load());
    pool.plan(3);
    pool.fill(3);
    EXPECT_EQ(pool.take([&](int) { return folder / "taken"; }), 0);
    EXPECT_TRUE(std::filesystem::exists(folder / "record/empty/NVR_00001"));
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
    for (const char* name : {"A_1", "A_5", "A_9", "B_3", "B_7"}) disk->clear(folder / "record/empty/" + name, 1000);
    EXPECT_TRUE(pool.renumber(5));
    EXPECT_EQ(names(), (Names{"A_1", "A_00002", "A_00003", "A_00004", "A_00005", "B_3"}));
    EXPECT_EQ(pool.madeCount(), 5);
    EXPECT_FALSE(pool.renumber(4));
    EXPECT_TRUE(pool.renumber(8));
    EXPECT_EQ(names(), (Names{"A_1", "A_00002", "A_00003", "A_00004", "A_00008", "B_3"}));
    EXPECT_EQ(pool.madeCount(), 8);
}

TEST(RecordPool, CountsEachFileOnceWhileTheyMove) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    ASSERT_EQ(disk->check(), Disk::Usable);
    ASSERT_TRUE(disk->makeFolder(folder / "record/old") && disk->makeFolder(folder / "record/new"));
    RecordPool pool(disk, 1000, "NVR");
    ASSERT_TRUE(pool.load());
    pool.plan(8);
    pool.fill(8);
    const auto take = [&](const std::string& day, int second) {
        std::string path;
        EXPECT_EQ(pool.take([&](int number) {
            return path = folder / "record/" + day + "/" + recordFileName("gate_10.0.0.5_1", second, number);
        }),
                  0);
        return path;
    };
    std::vector<std::string> old;
    for (int i = 0; i < 6; ++i) old.push_back(take("old", i));
    const auto list = [&](const std::string& day, RecordPool::Names& names) {
        std::vector<quenor::FolderEntry> files;
        EXPECT_TRUE(disk->list(folder / "record/" + day, files));
        for (const auto& file : files) names.insert(file.name);
    };
    const auto replace = [&](int number) {
        EXPECT_TRUE(pool.give(old[number]));
        take("new", 100 + number);
    };
    const auto count = [&](RecordPool::Names& names) {
        replace(0);
        list("old", names);
        replace(1);
        take("new", 200);  // the last one that waited
        list("new", names);
        replace(2);
        EXPECT_TRUE(pool.give(old[3]));
        return true;
    };
    EXPECT_TRUE(pool.recount(count));
    EXPECT_EQ(pool.madeCount(), 8);
    ASSERT_TRUE(std::filesystem::remove(old[4]));
    EXPECT_TRUE(pool.recount([&](RecordPool::Names& names) {
        list("old", names);
        list("new", names);
        return true;
    }));
    EXPECT_EQ(pool.madeCount(), 7);
    EXPECT_FALSE(pool.recount([](RecordPool::Names&) { return false; }));
    EXPECT_EQ(pool.madeCount(), 7);
}
