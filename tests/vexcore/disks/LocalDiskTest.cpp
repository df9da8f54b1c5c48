#include "vexcore/disks/LocalDisk.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <future>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "tests/OwnNamespace.h"
#include "tests/TempFolder.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/disks/DiskMarks.h"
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

/// Otherwise playback would pass over it.
TEST(LocalDisk, PlaysAFileThatSomebodyOnlyHadALookAt) {
    const TempFolder folder;
    LocalDisk disk(folder / "");
    ASSERT_TRUE(disk.clear(folder / "file", 100));
    auto alone = disk.open(folder / "file", FileUse::Alone);
    auto player = std::async(std::launch::async, [&] { return disk.open(folder / "file", FileUse::Play); });
    player.wait_for(std::chrono::milliseconds(100));
    alone = nullptr;
    EXPECT_TRUE(player.get());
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
    {
        // The system still says that it can be written.
        const quenor::DiskFault refusing(folder / "", quenor::DiskFault::ReadOnly);
        EXPECT_EQ(disk.check(), Disk::Usable);
        EXPECT_FALSE(disk.makeFolder(folder / "new"));
        EXPECT_EQ(disk.check(), Disk::Failed);
        EXPECT_EQ(disk.check(), Disk::Failed);
    }
    EXPECT_EQ(disk.check(), Disk::Usable);
    ASSERT_TRUE(disk.clear(folder / "file", 100));
    for (const FileUse use : {FileUse::Read, FileUse::Change}) {
        const auto file = disk.open(folder / "file", use);
        const quenor::DiskFault bad(folder / "file", quenor::DiskFault::Gone);
        char byte = 'x';
        EXPECT_EQ(file->read(&byte, 1, 0), -1);
        EXPECT_EQ(disk.state(), Disk::Usable);
        if (use == FileUse::Read) continue;
        EXPECT_FALSE(file->write(&byte, 1, 0));
        EXPECT_EQ(disk.state(), Disk::Failed);
    }
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_EQ(LocalDisk(folder / "missing").check(), Disk::Failed);
    EXPECT_FALSE(LocalDisk(folder / "missing").makeFolder(folder / "missing/record"));
}

/// Each call would wait for it anew, for ten seconds and more.
TEST(LocalDisk, LeavesASilentServerAloneUntilTheNextCheck) {
    const TempFolder folder;
    LocalDisk disk(folder / "");
    ASSERT_TRUE(disk.check() == Disk::Usable && disk.clear(folder / "file", 100));
    errno = EHOSTDOWN;
    disk.judge(false);
    EXPECT_EQ(disk.presenceOf(folder / "file"), Disk::Presence::Unknown);
    EXPECT_FALSE(disk.open(folder / "file", FileUse::Read) || disk.remove(folder / "file"));
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_TRUE(disk.open(folder / "file", FileUse::Read));
}

/// Somebody may have put them there to have other files read or overwritten, or the recorder held up.
TEST(LocalDisk, NeitherFollowsLinksNorWaitsForPipes) {
    namespace fs = std::filesystem;
    const TempFolder folder;
    fs::create_directories(folder / "other/inner");
    std::ofstream(folder / "other/file") << "secret";
    fs::create_directory(folder / "disk");
    fs::create_symlink(folder / "disk", folder / "way");  // to the disk itself they may lead
    const std::string root = folder / "way";
    fs::create_symlink(folder / "other/file", root + "/link");
    fs::create_symlink(folder / "other/new", root + "/dangling");
    fs::create_symlink(folder / "other", root + "/folder");
    ASSERT_EQ(mkfifo((root + "/pipe").c_str(), 0644), 0);

    LocalDisk disk(root);
    ASSERT_EQ(disk.check(), Disk::Usable);
    ASSERT_TRUE(disk.clear(root + "/own", 1));
    const std::string outside = root + "/../other/file";
    for (const std::string& path :
         {root + "/link", root + "/dangling", root + "/pipe", root + "/folder/file", outside}) {
        for (const FileUse use : {FileUse::Read, FileUse::Change, FileUse::Play, FileUse::Record, FileUse::Append})
            EXPECT_FALSE(disk.open(path, use)) << path;
        EXPECT_FALSE(disk.clear(path, 0) || disk.remove(path) || disk.move(path, root + "/moved")) << path;
    }
    std::vector<quenor::FolderEntry> entries;
    EXPECT_FALSE(disk.list(root + "/folder", entries) || disk.makeFolder(root + "/folder") ||
                 disk.makeFolder(root + "/folder/deep/new") || disk.removeEmptyFolder(root + "/folder/inner") ||
                 disk.move(root + "/own", root + "/folder/own"));
    EXPECT_EQ(disk.state(), Disk::Usable);
    EXPECT_EQ(fs::file_size(folder / "other/file"), 6);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder / "other"), {}), 2);
    EXPECT_TRUE(disk.makeFolder(root + "/a/b") && disk.move(root + "/own", root + "/a/b/own"));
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
    quenor::DiskSpace space;
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_FALSE(disk.space(space));
    EXPECT_EQ(quenor::runProgram("mount", {place}), 0);
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_TRUE(disk.space(space));
    // A disk comes back under another number, or a new one takes its place: first the files of the old one are closed.
    const auto left = disk.open(place + "/file", FileUse::Append);
    EXPECT_EQ(quenor::runProgram("mount", {"-t", "tmpfs", "none", place}), 0);
    EXPECT_FALSE(disk.makeFolder(place + "/record"));
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_FALSE(left->write("x", 1, 0));
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_TRUE(disk.makeFolder(place + "/record"));
    EXPECT_EQ(quenor::runProgram("umount", {place}), 0);
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_EQ(quenor::runProgram("mount", {"-o", "remount,ro", place}), 0);
    EXPECT_EQ(disk.check(), Disk::Failed);

    EXPECT_EQ(quenor::runProgram("mount", {"-o", "remount,rw", place}), 0);
    EXPECT_EQ(disk.check(), Disk::Usable);
    // While somebody records nothing lands below the place, even before the next check.
    const auto recorded = disk.open(place + "/file", FileUse::Append);
    EXPECT_EQ(quenor::runProgram("umount", {"-l", place}), 0);
    EXPECT_FALSE(disk.makeFolder(place + "/record") || disk.clear(place + "/next", 1));
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_TRUE(std::filesystem::is_empty(place));
    EXPECT_FALSE(recorded->write("x", 1, 0));  // it was closed

    // One that no table names is known from an earlier start.
    quenor::Settings::instance().programFolder = top;
    const std::string other = top + "/other";
    EXPECT_EQ(quenor::runProgram("mkdir", {other, other + "/records"}), 0);
    EXPECT_EQ(quenor::runProgram("mount", {"-t", "tmpfs", "none", other}), 0);
    EXPECT_EQ(quenor::runProgram("mkdir", {other + "/records"}), 0);
    LocalDisk present(other + "/records");
    EXPECT_EQ(present.check(), Disk::Usable);
    EXPECT_EQ(quenor::runProgram("umount", {other}), 0);
    EXPECT_EQ(LocalDisk(other + "/records").check(), Disk::Failed);
    EXPECT_EQ(present.check(), Disk::Failed);
    EXPECT_EQ(present.check(), Disk::Failed);  // nor later
}

TEST(LocalDisk, LetsGoOfItsFilesWhenItIsMarked) {
    const TempFolder folder;
    quenor::Settings::instance().diskMarkFolder = folder / "marks";
    const std::string root = folder / "sdq";
    std::filesystem::create_directory(root);
    LocalDisk disk(root);
    ASSERT_EQ(disk.check(), Disk::Usable);
    const auto recorded = disk.open(root + "/file", FileUse::Append);
    const auto played = disk.open(root + "/file", FileUse::Play);
    ASSERT_TRUE(recorded && played && recorded->write("ab", 2, 0));
    char byte;
    ASSERT_TRUE(markDisk("sdq", false));
    EXPECT_EQ(disk.check(), Disk::Failed);
    EXPECT_FALSE(recorded->write("c", 1, 2) || disk.open(root + "/file", FileUse::Read));
    EXPECT_EQ(played->read(&byte, 1, 0), -1);
    for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
        std::error_code gone;
        EXPECT_FALSE(std::filesystem::read_symlink(open.path(), gone).string().starts_with(root));
    }
    ASSERT_TRUE(markDisk("sdq", true));
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_FALSE(recorded->write("c", 1, 2));
    EXPECT_EQ(disk.state(), Disk::Usable);
    EXPECT_TRUE(disk.open(root + "/file", FileUse::Read));
    quenor::Settings::instance().diskMarkFolder.clear();
}

TEST(DiskWorkers, DoNotWaitForADiskThatHangs) {
    const TempFolder folder;
    const auto disk = findDisk(DiskKind::Local, folder / "");
    ASSERT_EQ(disk, findDisk(DiskKind::Local, folder / ""));
    EXPECT_EQ(findDisk(DiskKind::Remote, folder / ""), nullptr);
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
