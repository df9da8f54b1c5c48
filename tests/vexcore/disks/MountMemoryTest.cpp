#include "vexcore/disks/MountMemory.h"

#include <gtest/gtest.h>

#include <sys/fsuid.h>

#include <filesystem>
#include <fstream>

#include "base/Settings.h"
#include "tests/TempFolder.h"

using namespace vexcore;

/// Whoever recorded before may have been another user.
TEST(MountMemory, SaysWhereItCannotKnowWhetherADiskIsMissing) {
    namespace fs = std::filesystem;
    const TempFolder folder;
    quenor::Settings::instance().programFolder = folder.path();
    EXPECT_TRUE(isWhereItWas("/"));
    EXPECT_FALSE(takeLostPlace());
    std::ofstream(folder / "recorddisks.txt") << "/data\t/data/videos\n";
    fs::permissions(folder.path(), fs::perms::all);
    fs::permissions(folder / "recorddisks.txt", fs::perms::none);
    const int user = setfsuid(65534);  // root may read everything
    EXPECT_TRUE(isWhereItWas("/"));
    setfsuid(user);
    EXPECT_TRUE(takeLostPlace());
}
