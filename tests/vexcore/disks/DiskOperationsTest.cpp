#include "vexcore/disks/DiskOperations.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <thread>

#include "base/Settings.h"
#include "platform/Process.h"
#include "tests/TempFolder.h"
#include "vexcore/disks/DiskMarks.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;
using Kind = DiskOperations::Kind;
using testing::ElementsAre;

namespace {

/// A disk in a file of its own.
class LoopDisk {
public:
    LoopDisk() {
        const std::string image = folder_ / "image", list = folder_ / "name";
        quenor::runProgram("truncate", {"-s", "16M", image});
        quenor::runProgram("sh", {"-c", "losetup -f --show \"$0\" > \"$1\"", image, list});
        if (std::FILE* file = std::fopen(list.c_str(), "r")) {
            char name[64] = "";
            if (std::fscanf(file, "%63s", name) == 1) path = name;
            std::fclose(file);
        }
    }
    ~LoopDisk() {
        if (!path.empty()) quenor::runProgram("losetup", {"-d", path});
    }
    std::string path;  // empty where the system gives none

private:
    const TempFolder folder_;
};

}  // namespace

TEST(DiskOperations, FormatsOnlyWhatNothingUsesAndWithLeave) {
    const LoopDisk disk;
    if (disk.path.empty()) GTEST_SKIP() << "needs the right to set up a loop device";
    const DiskOperations::Task task{Kind::Format, 8, "disk", {disk.path}};
    EXPECT_EQ(DiskOperations::run(task), -3);
    EXPECT_NE(quenor::runProgram("tune2fs", {"-l", disk.path}), 0);
    quenor::Settings::instance().systemCommands = {"mkfs.ext4"};
    EXPECT_EQ(DiskOperations::run(task), 0);
    EXPECT_EQ(quenor::runProgram("tune2fs", {"-l", disk.path}), 0);
    {
        const TempFolder place;
        ASSERT_EQ(quenor::runProgram("mount", {disk.path, place / ""}), 0);
        EXPECT_EQ(DiskOperations::run(task), -3);
        EXPECT_EQ(quenor::runProgram("umount", {place / ""}), 0);
    }
    EXPECT_EQ(DiskOperations::run(task), 0);
    quenor::Settings::instance().systemCommands.clear();
}

TEST(DiskOperations, RefusesWhatIsNoPartition) {
    quenor::Settings::instance().systemCommands = {"mkfs.ext4", "mkfs.ext3", "mkfs.ext2"};
    const TempFolder folder;
    for (const std::string& path : {std::string("/dev/null"), std::string("/dev/../tmp/x"), folder / "",
                                    std::string("/dev/sda1;reboot"), std::string("-F")}) {
        EXPECT_EQ(DiskOperations::run({Kind::Format, 8, "disk", {path}}), -3) << path;
    }
    EXPECT_EQ(DiskOperations::run({Kind::Format, 8, "disk", {}}), -1);
    EXPECT_EQ(DiskOperations::run({Kind::Format, 5, "disk", {"/dev/null"}}), -2);
    quenor::Settings::instance().systemCommands.clear();
}

TEST(DiskOperations, TellsHowEachTaskGoes) {
    std::vector<std::pair<std::string, int>> told;
    {
        DiskOperations* all = nullptr;
        DiskOperations operations([&](const std::string& disk, int code) {
            told.emplace_back(disk, code);
            if (code != 6) return;
            EXPECT_FALSE(all->add({Kind::Format, 8, "a", {}}));  // it runs
            EXPECT_TRUE(all->add({Kind::Repair, 8, "b", {}}));
        });
        all = &operations;
        EXPECT_TRUE(operations.add({Kind::Format, 8, "a", {}}));
        while (!operations.isIdle()) std::this_thread::yield();
    }
    EXPECT_THAT(told, ElementsAre(std::pair("a", 6), std::pair("a", 19), std::pair("b", 14), std::pair("b", 22)));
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
