#include "vexcore/disks/StorageLog.h"

#include <gmock/gmock.h>

#include "base/text/Strings.h"
#include "platform/DiskFault.h"
#include "tests/vexcore/disks/TestLogs.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;
using testing::ElementsAre;
using testing::EndsWith;

TEST(StorageLog, KeepsEachSubjectInItsFileAndAccountsOut) {
    const TestLogs logs;
    CleanSpaceLog.write("gate(secret)@ftp://10.0.0.1/record/a.ts", "deleted");
    QueryLog.write("", "query failed nRet:-708\r\n2024-01-01 forged");
    EXPECT_THAT(logs.read("cleanSpace"), EndsWith(",[cleanSpace] [ftp://10.0.0.1/record/a.ts] deleted\n"));
    EXPECT_THAT(logs.read("recordquery"), EndsWith(",[RecordRetirever] query failed nRet:-708  2024-01-01 forged\n"));
}

TEST(StorageLog, TellsOnceWhyADiskFails) {
    const TestLogs logs;
    const TempFolder folder;
    LocalDisk disk(folder / "disk");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(disk.check(), Disk::Failed);
    std::filesystem::create_directory(folder / "disk");
    EXPECT_EQ(disk.check(), Disk::Usable);
    EXPECT_EQ(disk.presenceOf(disk.root() + "/a.ts"), Disk::Presence::No);
    {
        const quenor::DiskFault full(disk.root(), quenor::DiskFault::Full);
        for (int i = 0; i < 3; ++i) EXPECT_FALSE(disk.clear(disk.root() + "/a.ts", 1000));
    }
    std::vector<std::string> lines;
    quenor::splitString(logs.read("IOError"), lines, "\n");
    EXPECT_THAT(lines,
                ElementsAre(EndsWith("/disk] the disk isn't there"), EndsWith("/a.ts] No space left on device"), ""));
}
