#include "vexcore/disks/LocalDisk.h"

#include <gtest/gtest.h>

#include <atomic>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "tests/OwnNamespace.h"
#include "tests/TempFolder.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/disks/DiskWorkers.h"

using namespace vexcore;

TEST(LocalDisk, LeavesFilesAloneThatAreInUse) {
    const TempFolder folder;
    LocalDisk disk(folder / "");
    ASSERT_TRUE(disk.clear(folder / "file", 100));
    auto player = disk.open(folder / "file", FileUse::Play);
    auto recorder = disk.open(folder / "file", FileUse::Record);
    ASSERT_TRUE(player && recorder);
    EXPECT_FALSE(disk.open(folder / "file", FileUse::Alone));
    player = nullptr;
    EXPECT_FALSE(disk.clear(folder / "file", 0) || disk.remove(folder / "file") ||
                 disk.move(folder / "file", folder / "other"));
    EXPECT_EQ(recorder->length(), 100);
    recorder = nullptr;
    EXPECT_TRUE(disk.move(folder / "file", folder / "other"));
    EXPECT_TRUE(disk.clear(folder / "file", 1));
    EXPECT_FALSE(disk.move(folder / "file", folder / "other"));  // which exists
    EXPECT_TRUE(disk.remove(folder / "other"));
    EXPECT_EQ(disk.presenceOf(folder / "other"), Disk::Presence::No);
}

TEST(LocalDisk, TellsAFailedDiskFromAFaultyFile) {
    const TempFolder folder;
    LocalDisk disk(folder / "");
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_FALSE(disk.open(folder / "missing", FileUse::Read));
    EXPECT_EQ(disk.state(), Disk::Usable);
    {
        const quenor::DiskFault gone(folder / "", quenor::DiskFault::Gone);
        EXPECT_EQ(disk.presenceOf(folder / "missing"), Disk::Presence::Unknown);
        EXPECT_EQ(disk.state(), Disk::Failed);
    }
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_EQ(LocalDisk(folder / "missing").check(), Disk::Failed);
    EXPECT_FALSE(LocalDisk(folder / "missing").makeFolder(folder / "missing/record"));
}

TEST(LocalDisk, NoticesThatItsDiskIsMissing) {
    if (!quenor::isInNamespace("cp /etc/fstab $TMPDIR/fstab 2>/dev/null || :\n"
                               "echo \"none $TMPDIR/disk tmpfs noauto 0 0\" >> $TMPDIR/fstab\n"
                               "mount --bind $TMPDIR/fstab /etc/fstab\n"
                               "mkdir $TMPDIR/disk\n")) {
        return;
    }
    const std::string top = std::filesystem::temp_directory_path(), place = top + "/disk";
    LocalDisk disk(place);
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_EQ(quenor::runProgram("mount", {place}), 0);
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_EQ(quenor::runProgram("mount", {"-t", "tmpfs", "none", place}), 0);
    EXPECT_EQ(disk.check(), Disk::Failed);  // another disk
    EXPECT_EQ(quenor::runProgram("umount", {place}), 0);
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_EQ(quenor::runProgram("mount", {"-o", "remount,ro", place}), 0);
    EXPECT_EQ(disk.check(), Disk::Failed);

    // One that no table names is known from an earlier start.
    quenor::Settings::instance().programFolder = top;
    const std::string other = top + "/other";
    EXPECT_EQ(quenor::runProgram("mkdir", {other, other + "/records"}), 0);
    EXPECT_EQ(quenor::runProgram("mount", {"-t", "tmpfs", "none", other}), 0);
    EXPECT_EQ(quenor::runProgram("mkdir", {other + "/records"}), 0);
    EXPECT_EQ(LocalDisk(other + "/records").check(), Disk::Usable);
    EXPECT_EQ(quenor::runProgram("umount", {other}), 0);
    EXPECT_EQ(LocalDisk(other + "/records").check(), Disk::Failed);
}

TEST(DiskWorkers, DoNotWaitForADiskThatHangs) {
    const TempFolder folder;
    const auto disk = findDisk(DiskKind::Local, folder / "");
    ASSERT_EQ(disk, findDisk(DiskKind::Local, folder / ""));
    EXPECT_EQ(findDisk(DiskKind::Card, folder / ""), nullptr);
    EXPECT_EQ(findDisk(DiskKind::Local, ""), nullptr);
    std::atomic<bool> done{false};
    DiskWorkers workers;
    {
        quenor::DiskFault stuck(folder / "", quenor::DiskFault::Stuck);
        const auto worker = workers.start("disk", [&] {
            disk->check();
            done = true;
        });
        stuck.awaitCall();
        EXPECT_NE(disk->state(), Disk::Failed);
        quenor::ClockShift().advance(11'000'000);
        EXPECT_EQ(disk->state(), Disk::Failed);  // nobody else should begin to wait for it
        workers.retire(worker);
        EXPECT_FALSE(done);
    }
    workers.end();
    EXPECT_TRUE(done);
}
