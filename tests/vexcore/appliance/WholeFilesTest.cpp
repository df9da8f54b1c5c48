#include "vexcore/appliance/WholeFiles.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/DiskFault.h"
#include "tests/ScriptProgram.h"
#include "tests/TempFolder.h"
#include "vexcore/disks/FtpDisk.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;

namespace {

void write(const std::string& path, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path, std::ios::binary) << text;
}
std::string read(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

class WholeFiles : public testing::Test {
protected:
    const TempFolder folder_;
    LocalDisk here_{folder_ / "here"};
};

}  // namespace

TEST_F(WholeFiles, TravelToAnFtpServerAndBack) {
    const std::string large(300'000, 'x'), tree = folder_ / "here/tree", server = folder_ / "server";
    write(tree + "/a [1].ts", large + "end");
    write(tree + "/day/one/b.jpg", "b");
    std::filesystem::create_directories(tree + "/empty");
    write(server + "/rec/other", "stays");
    const ScriptProgram program("vexcore/disks/ftp_server.py", {server});
    FtpDisk there("root", FtpAccount{"127.0.0.1:" + program.readLine(), "me", "p@ss("}, "/rec");

    ASSERT_TRUE(copyFolder(here_, tree, there, "root/copy/tree"));
    EXPECT_EQ(read(server + "/rec/copy/tree/a [1].ts"), large + "end");
    EXPECT_EQ(measureFolder(there, "root/copy"), 300'004);
    EXPECT_EQ(measureFolder(here_, tree), 300'004);
    EXPECT_EQ(measureFolder(there, "root/missing"), std::nullopt);

    const std::string picture = "\xFF\xD8 a picture";
    ASSERT_TRUE(storeFile(there, "root/copy/tree/a [1].ts", picture.data(), picture.size()));
    ASSERT_TRUE(copyFolder(there, "root/copy/tree", here_, folder_ / "here/back"));
    EXPECT_EQ(read(folder_ / "here/back/a [1].ts"), picture);
    EXPECT_EQ(read(folder_ / "here/back/day/one/b.jpg"), "b");
    EXPECT_TRUE(std::filesystem::is_directory(folder_ / "here/back/empty"));

    EXPECT_FALSE(copyFile(there, "root/other", there, "root/other"));
    EXPECT_FALSE(removeFolder(there, "root/"));
    EXPECT_TRUE(removeFolder(there, "root/copy"));
    EXPECT_FALSE(std::filesystem::exists(server + "/rec/copy"));
    EXPECT_EQ(read(server + "/rec/other"), "stays");
}

TEST_F(WholeFiles, LeaveNoHalfBehind) {
    write(folder_ / "here/a", "a long text");
    write(folder_ / "here/b", "b");
    {
        const quenor::DiskFault full(folder_ / "here", quenor::DiskFault::Full, 5);
        EXPECT_FALSE(copyFile(here_, folder_ / "here/a", here_, folder_ / "here/b"));
    }
    EXPECT_FALSE(copyFile(here_, folder_ / "here/a", here_, folder_ / "here/a"));
    EXPECT_FALSE(copyFile(here_, folder_ / "here/missing", here_, folder_ / "here/a"));
    EXPECT_EQ(read(folder_ / "here/a"), "a long text");
    EXPECT_EQ(read(folder_ / "here/b"), "b");
    std::vector<quenor::FolderEntry> entries;
    EXPECT_TRUE(here_.list(folder_ / "here", entries));
    EXPECT_EQ(entries.size(), 2);
}

TEST_F(WholeFiles, GoOnlyWhenAllThatGoesIsKnown) {
    const std::string tree = folder_ / "here/tree";
    write(tree + "/a/1", "1");
    write(tree + "/b/2", "2");
    {
        const quenor::DiskFault fault(tree + "/b", quenor::DiskFault::Gone);
        EXPECT_FALSE(removeFolder(here_, tree));
        EXPECT_EQ(measureFolder(here_, tree), std::nullopt);
    }
    EXPECT_EQ(measureFolder(here_, tree), 2);
    EXPECT_FALSE(removeFolder(here_, folder_ / "here"));
    EXPECT_TRUE(removeFolder(here_, tree));
    EXPECT_TRUE(std::filesystem::is_empty(folder_ / "here"));
}
