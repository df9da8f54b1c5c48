#include "vexcore/appliance/DiskOperations.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <mutex>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "platform/Process.h"
#include "tests/Await.h"
#include "tests/TempFolder.h"
#include "tests/vexcore/disks/LoopDisk.h"
#include "vexcore/disks/DiskMarks.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;
using Kind = DiskOperations::Kind;
using testing::ElementsAre;

namespace {

int run(const DiskOperations::Task& task) {
    return DiskOperations([](const auto&, int) {}).run(task);
}

}  // namespace

TEST(DiskOperations, FormatsOnlyWhatNothingUsesAndWithLeave) {
    const LoopDisk disk;
    if (disk.path.empty()) GTEST_SKIP() << "needs the right to set up a loop device";
    const DiskOperations::Task task{Kind::Format, 8, "disk", {disk.path}};
    EXPECT_EQ(run(task), -3);
    EXPECT_NE(quenor::runProgram("tune2fs", {"-l", disk.path}), 0);
    quenor::Settings::instance().systemCommands = {"mkfs.ext4"};
    EXPECT_EQ(run(task), 0);
    EXPECT_EQ(quenor::runProgram("tune2fs", {"-l", disk.path}), 0);
    {
        const TempFolder place;
        ASSERT_EQ(quenor::runProgram("mount", {disk.path, place / ""}), 0);
        EXPECT_EQ(run(task), -3);
        EXPECT_EQ(quenor::runProgram("umount", {place / ""}), 0);
    }
    EXPECT_EQ(run(task), 0);
    quenor::Settings::instance().systemCommands.clear();
}

TEST(DiskOperations, RefusesWhatIsNoPartition) {
    quenor::Settings::instance().systemCommands = {"mkfs.ext4", "mkfs.ext3", "mkfs.ext2"};
    const TempFolder folder;
    for (const std::string& path : {std::string("/dev/null"), std::string("/dev/../tmp/x"), folder / "",
                                    std::string("/dev/sda1;reboot"), std::string("-F")}) {
        EXPECT_EQ(run({Kind::Format, 8, "disk", {path}}), -3) << path;
    }
    EXPECT_EQ(run({Kind::Format, 8, "disk", {}}), -1);
    EXPECT_EQ(run({Kind::Format, 5, "disk", {"/dev/null"}}), -2);
    EXPECT_EQ(run({Kind::Repair, 2, "disk", {"/dev/null"}}), -2);
    quenor::Settings::instance().systemCommands.clear();
}

TEST(DiskOperations, TellsHowEachTaskGoes) {
    std::vector<std::pair<std::string, int>> told;
    {
        DiskOperations* all = nullptr;
        DiskOperations operations([&](const std::string& disk, int code) {
            told.emplace_back(disk, code);
            if (code != 6) return;
            EXPECT_FALSE(all->addTask({Kind::Format, 8, "a", {}}));  // it runs
            EXPECT_TRUE(all->addTask({Kind::Repair, 8, "b", {}}));
        });
        all = &operations;
        EXPECT_TRUE(operations.addTask({Kind::Format, 8, "a", {}}));
        await("the end of all tasks", [&] { return operations.isIdle(); });
    }
    EXPECT_THAT(told, ElementsAre(std::pair("a", 6), std::pair("a", 19), std::pair("b", 14), std::pair("b", 22)));
}

TEST(DiskOperations, WaitUntilTheRecorderHasPreparedWhatWasFormatted) {
    const LoopDisk disk;
    if (disk.path.empty()) GTEST_SKIP() << "needs the right to set up a loop device";
    quenor::Settings::instance().systemCommands = {"mkfs.ext4"};
    quenor::ClockShift clock;
    std::mutex mutex;
    std::vector<std::pair<std::string, int>> told;
    std::atomic<bool> mayBegin{false};
    DiskOperations operations([&](const std::string& name, int code) {
        EXPECT_TRUE(code != 14 || mayBegin);
        const std::lock_guard guard(mutex);
        told.emplace_back(name, code);
    });
    const auto awaitTold = [&](const std::string& name, int code) {
        await(name + " " + std::to_string(code), [&] {
            const std::lock_guard guard(mutex);
            return !told.empty() && told.back() == std::pair(name, code);
        });
    };
    const auto formatAndAdd = [&](const std::vector<std::string>& others) {
        mayBegin = false;
        EXPECT_TRUE(operations.addTask({Kind::Format, 8, "new", {disk.path}}));
        for (const std::string& other : others) EXPECT_TRUE(operations.addTask({Kind::Repair, 8, other, {}}));
        awaitTold("new", 18);
    };

    formatAndAdd({"a", "b"});
    EXPECT_TRUE(operations.removeTask("a"));
    EXPECT_FALSE(operations.removeTask("a"));
    mayBegin = true;
    operations.preallocateFinishNotify();
    awaitTold("b", 22);

    formatAndAdd({"c"});
    mayBegin = true;
    clock.advance(120'000'000);
    awaitTold("c", 22);

    formatAndAdd({"d"});  // forgotten at the end
    quenor::Settings::instance().systemCommands.clear();
}

TEST(DiskMarks, AreBelievedAndRemoved) {
    const TempFolder marks, folder;
    quenor::Settings::instance().diskMarkFolder = marks / "state";
    const std::string name = std::filesystem::path(folder / "x").parent_path().filename().string().substr(9);
    LocalDisk disk(folder / "");
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_TRUE(markDisk(name, false));
    EXPECT_TRUE(markDisk("other", false));
    EXPECT_FALSE(markDisk("../a", false));
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_TRUE(std::filesystem::is_empty(marks / "state"));
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_TRUE(markDisk(name, true));
    EXPECT_EQ(disk.check(), Disk::Usable);
    quenor::Settings::instance().diskMarkFolder.clear();
}

TEST(DiskMarks, SayInTheLogWhenTheyHaveNoPlace) {
    const TempFolder folder;
    std::ofstream(folder / "file") << "x";
    quenor::Settings::instance().diskMarkFolder = folder / "file";
    quenor::Settings::instance().logFolder = folder / "log";
    EXPECT_FALSE(markDisk("sda", false));
    quenor::Settings::instance().diskMarkFolder.clear();
    quenor::Settings::instance().logFolder.clear();
    std::string line;
    std::getline(std::ifstream(folder / "log/UIDiskState.log"), line);
    EXPECT_THAT(line, testing::EndsWith("/file] createDir failed"));
}
