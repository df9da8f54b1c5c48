#include "vexcore/disks/DiskNote.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/DiskFault.h"
#include "tests/TempFolder.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;

/// Also after a power cut in the moment in which the new one takes over, on a disk that is full by now.
TEST(DiskNote, StaysUntilANewOneIsThere) {
    const TempFolder folder;
    LocalDisk disk(folder / "");
    ASSERT_EQ(disk.check(), Disk::Usable);
    ASSERT_TRUE(writeNote(disk, folder / "note", "old"));
    std::filesystem::rename(folder / "note", folder / "note.new");
    EXPECT_EQ(readNote(disk, folder / "note"), "old");
    {
        const quenor::DiskFault full(folder / "", quenor::DiskFault::Full);
        EXPECT_FALSE(writeNote(disk, folder / "note", "new"));
    }
    EXPECT_EQ(readNote(disk, folder / "note"), "old");
    EXPECT_TRUE(writeNote(disk, folder / "note", "new"));
    EXPECT_EQ(readNote(disk, folder / "note"), "new");
}
