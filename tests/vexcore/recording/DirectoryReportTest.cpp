#include "vexcore/recording/DirectoryReport.h"

#include <gtest/gtest.h>

using namespace vexcore;

TEST(DirectoryReport, AddsUpTheDirectoriesOfALocalDisk) {
    const auto directory = [](DiskKind kind, const char* name, int usable, int free, int status) {
        RecordDirInfo info;
        info.setDiskType(static_cast<int>(kind));
        info.setDiskName(name);
        info.setUsableSpace(usable);
        info.setFreeSpace(free);
        info.setStatus(status);
        return info;
    };
    const auto disks = sumUpDisks(
        {directory(DiskKind::Local, "/b", 100, 10, 1), directory(DiskKind::Ftp, "u(p)@ftp://10.0.0.1/b", 900, 900, 1),
         directory(DiskKind::Local, "/a", 50, 5, 1), directory(DiskKind::Local, "/b", 200, 20, 2)});
    ASSERT_EQ(disks.size(), 2U);
    EXPECT_EQ(disks[0], directory(DiskKind::Local, "disk/a", 50, 5, 1));
    EXPECT_EQ(disks[1], directory(DiskKind::Local, "disk/b", 300, 30, 2));
}
