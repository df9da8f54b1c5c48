#include "vexcore/appliance/DiskCommands.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "base/Settings.h"
#include "tests/TempFolder.h"
#include "tests/vexcore/disks/LoopDisk.h"

using namespace vexcore;

namespace {

/// Programs that only write down how they were called, in place of the system's.
class FakePrograms {
public:
    FakePrograms() {
        auto& named = quenor::Settings::instance().systemCommands;
        named = {"mkdosfs", "mkfs.ext2", "mkfs.ext3", "mkfs.ext4", "tune2fs"};
        for (const std::string& name : named) {
            std::ofstream(folder_ / name) << "#!/bin/sh\necho \"${0##*/} $*\" > " << folder_ / "call"
                                          << "\nexit 3\n";
            std::filesystem::permissions(folder_ / name, std::filesystem::perms::owner_all);
        }
        setenv("PATH", (folder_.path() + ":" + getenv("PATH")).c_str(), 1);
    }
    ~FakePrograms() { quenor::Settings::instance().systemCommands.clear(); }

    /// Empty when none was called since.
    std::string takeCall() const {
        std::string call;
        std::getline(std::ifstream(folder_ / "call"), call);
        std::filesystem::remove(folder_ / "call");
        return call;
    }

private:
    const TempFolder folder_;
};

}  // namespace

TEST(DiskCommands, TellTheProgramWhatToDo) {
    const LoopDisk disk;
    if (disk.path.empty()) GTEST_SKIP() << "needs the right to set up a loop device";
    const FakePrograms programs;
    const std::pair<int, std::string> formatters[] = {{2, "mkdosfs "},
                                                      {3, "mkfs.ext2 -F -T largefile "},
                                                      {4, "mkfs.ext3 -F -T largefile "},
                                                      {8, "mkfs.ext4 -F -T largefile -O ^has_journal,flex_bg -G 64 "}};
    for (const auto& [fileSystem, call] : formatters) {
        EXPECT_EQ(formatDisk(disk.path, fileSystem), 3);
        EXPECT_EQ(programs.takeCall(), call + disk.path);
    }
    EXPECT_EQ(tuneDisk(disk.path), 3);
    EXPECT_EQ(programs.takeCall(), "tune2fs -c -1 -i 0 " + disk.path);
}

TEST(DiskCommands, RunForPartitionsOnly) {
    const FakePrograms programs;
    quenor::Settings::instance().systemCommands.emplace_back("/bin/mount_ntfs.sh");
    for (const std::string path : {"", "-l", "sda1", "/dev/../etc/passwd", "/dev/sda1;reboot", "/dev/sda1 /dev/sdb1"}) {
        EXPECT_EQ(formatDisk(path, 2), -1) << path;
        EXPECT_EQ(tuneDisk(path), -1) << path;
        EXPECT_EQ(mountDisk(path, "usb1"), -1) << path;
    }
    EXPECT_EQ(programs.takeCall(), "");
}
