#include "vexcore/disks/ShareDisk.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <future>

#include "base/Settings.h"
#include "base/net/QNSocket.h"
#include "platform/Clock.h"
#include "platform/Mounts.h"
#include "platform/Process.h"
#include "tests/Await.h"
#include "tests/OwnNamespace.h"
#include "tests/TempFolder.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/disks/DiskWorkers.h"

using namespace vexcore;

namespace {

constexpr char Name[] = "me(p@ss,word)@\\\\host\\videos\\cameras";

std::string contentOf(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Whether this is the namespace, where the settings allow to mount by a program of these lines.
bool hasMountProgram(const std::string& lines) {
    if (!quenor::isInNamespace("cat > $TMPDIR/mount.cifs <<'END'\n#!/bin/sh\n" + lines +
                               "END\nchmod +x $TMPDIR/mount.cifs\nexport PATH=$TMPDIR:$PATH\n")) {
        return false;
    }
    quenor::Settings::instance().programFolder = std::filesystem::temp_directory_path();
    quenor::Settings::instance().systemCommands = {"mount.cifs"};
    return true;
}

}  // namespace

TEST(ShareDisk, TakesTheMountThatIsThere) {
    if (!quenor::isInNamespace("mkdir $TMPDIR/here\n"
                               "mount -t tmpfs //host/videos $TMPDIR/here\n"
                               "mkdir $TMPDIR/here/cameras\n")) {
        return;
    }
    const std::string root = findRoot(DiskKind::Share, Name), mount = std::filesystem::temp_directory_path() / "here";
    EXPECT_EQ(root, mount + "/cameras");
    EXPECT_EQ(findDisk(DiskKind::Share, "/tmp"), nullptr);
    const auto disk = findDisk(DiskKind::Share, Name);
    ASSERT_NE(disk, nullptr);
    EXPECT_EQ(disk->check(), Disk::Usable);
    EXPECT_EQ(quenor::runProgram("rmdir", {root}), 0);
    EXPECT_EQ(disk->check(), Disk::Failed);
    EXPECT_FALSE(disk->isOutOfReach()) << "only the folder is missing";
    EXPECT_EQ(quenor::runProgram("umount", {mount}), 0);
    EXPECT_EQ(quenor::runProgram("mkdir", {root}), 0);
    EXPECT_EQ(disk->check(), Disk::Failed);  // a folder on this computer's own disk
    EXPECT_TRUE(disk->isOutOfReach());
    EXPECT_EQ(quenor::runProgram("mount", {"-t", "tmpfs", "//host/videos", mount}), 0);
    EXPECT_EQ(quenor::runProgram("mkdir", {root}), 0);
    EXPECT_EQ(disk->check(), Disk::Usable);
}

TEST(ShareDisk, MountsOnlyWithLeaveAndTellsNobodyThePassword) {
    if (!hasMountProgram("echo \"$@\" > $TMPDIR/arguments\n"
                         "file=${4##*credentials=}\n"
                         "{ stat -c %a \"$file\"; cat \"$file\"; } > $TMPDIR/account\n"
                         "mount -t tmpfs \"$1\" \"$2\" && mkdir \"$2/cameras\"\n")) {
        return;
    }
    const std::string top = std::filesystem::temp_directory_path();
    quenor::Settings::instance().systemCommands.clear();
    const auto disk = findDisk(DiskKind::Share, Name);
    ASSERT_NE(disk, nullptr);
    EXPECT_EQ(disk->root(), top + "/shares/host/videos/cameras");
    EXPECT_EQ(disk->check(), Disk::Failed);
    EXPECT_EQ(contentOf(top + "/arguments"), "");
    quenor::Settings::instance().systemCommands = {"mount.cifs"};
    EXPECT_EQ(disk->check(), Disk::Usable);
    const std::string place = top + "/shares/host/videos";
    EXPECT_EQ(contentOf(top + "/arguments"),
              "//host/videos " + place + " -o nosuid,nodev,noexec,nobrl,credentials=" + place + ".account\n");
    EXPECT_EQ(contentOf(top + "/account"), "600\nusername=me\npassword=p@ss,word\n");
    EXPECT_FALSE(std::filesystem::exists(place + ".account"));
}

TEST(ShareDisk, IsLeftWithItsLastDisk) {
    if (!hasMountProgram("mount -t tmpfs \"$1\" \"$2\" && mkdir \"$2/cameras\" \"$2/others\"\n")) {
        return;
    }
    const std::string top = std::filesystem::temp_directory_path();
    const auto isMounted = [&] { return quenor::isMountedAt("//host/videos", top + "/shares/host/videos"); };
    auto disk = findDisk(DiskKind::Share, Name);
    auto other = findDisk(DiskKind::Share, "me(p@ss,word)@//host/videos/others");
    ASSERT_TRUE(disk && other && disk->check() == Disk::Usable && other->check() == Disk::Usable);

    disk = nullptr;
    quenor::Settings::instance().systemCommands.emplace_back("umount");
    leaveUnusedShares();
    EXPECT_TRUE(isMounted());
    DiskWorkers workers;
    std::shared_ptr<DiskWorkers::Worker> worker;
    std::promise<void> started;
    worker = workers.start("disk", [&, other = std::move(other), ready = started.get_future().share()] {
        ready.wait();
        other->check();
        workers.retire(worker);
    });
    started.set_value();
    await("the share to be left", [&] { return !isMounted(); });
    EXPECT_EQ(findDisk(DiskKind::Share, Name)->check(), Disk::Usable);
}

TEST(ShareDisk, TakesACorrectedPasswordAndDoesNotRepeatAWrongOne) {
    if (!hasMountProgram("echo x >> $TMPDIR/attempts\n"
                         "grep -q password=right \"${4##*credentials=}\" || exit 32\n"
                         "mount -t tmpfs \"$1\" \"$2\" && mkdir \"$2/cameras\"\n")) {
        return;
    }
    const std::string top = std::filesystem::temp_directory_path();
    const std::string wrong = "me(wrong)@//127.0.0.1/videos/cameras", right = "me(right)@//127.0.0.1/videos/cameras";
    const auto disk = findDisk(DiskKind::Share, wrong);
    ASSERT_NE(disk, nullptr);
    const auto attempts = [&] {
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(disk->check(), Disk::Failed);
            EXPECT_EQ(findDisk(DiskKind::Share, wrong), disk);
        }
        return contentOf(top + "/attempts");
    };
    quenor::ClockShift clock;
    EXPECT_EQ(attempts(), "x\n");  // the server is off
    quenor::QNSocket server(quenor::IPVersion::v4, quenor::SocketType::stream);
    ASSERT_TRUE(server.open() && server.bind({"127.0.0.1", 445, quenor::IPVersion::v4}) && server.listen(8));
    EXPECT_EQ(attempts(), "x\nx\n");
    clock.advance(600'000'000);  // the account may have been locked
    EXPECT_EQ(attempts(), "x\nx\nx\n");
    EXPECT_EQ(findDisk(DiskKind::Share, right), disk);
    EXPECT_EQ(findRoot(DiskKind::Share, wrong), disk->root());  // only asks
    EXPECT_EQ(disk->check(), Disk::Usable);
}

TEST(ShareDisk, StaysInItsFolder) {
    for (const char* name : {"me(p)@//host/../../etc", "me(p)@//../etc", "me(p)@//host", "me(p)@//host/a\nb", "/mnt/x",
                             "me(p)@ftp://host/a"}) {
        EXPECT_EQ(findRoot(DiskKind::Share, name), "") << name;
    }
    EXPECT_EQ(findRoot(DiskKind::Remote, "/mnt/x"), "");
}
