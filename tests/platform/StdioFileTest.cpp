#include "platform/StdioFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/DiskFault.h"
#include "tests/TempFolder.h"

using namespace quenor;
using testing::ElementsAre;

namespace {

class StdioFileTest : public testing::Test {
protected:
    StdioFileTest() {
        EXPECT_TRUE(file_.open(path_.c_str(), StdioFile::OpenWrite));
        EXPECT_EQ(file_.write(std::string(40, 'x').data(), 40), 40);
    }

    const TempFolder folder_;
    const std::string path_ = folder_ / "file";
    StdioFile file_;
};

}  // namespace

TEST_F(StdioFileTest, OpensByItsFlags) {
    const unsigned readWrite = StdioFile::OpenReadWrite;
    const struct {
        unsigned flags;
        bool opens;
        std::int64_t length;  // of a file with 40 bytes
    } cases[] = {{0, false, -1},
                 {StdioFile::OpenRead | StdioFile::OpenWrite, false, -1},
                 {StdioFile::OpenRead, true, 40},
                 {readWrite | StdioFile::OpenTruncate, true, 40},
                 {readWrite | StdioFile::OpenCreate, true, 40},
                 {StdioFile::OpenWrite | StdioFile::OpenCreate, true, 40},
                 {readWrite | StdioFile::OpenCreate | StdioFile::OpenTruncate, true, 0}};
    EXPECT_TRUE(file_.close());
    for (const auto& c : cases) {
        StdioFile file;
        EXPECT_EQ(file.open(path_.c_str(), c.flags), c.opens) << c.flags;
        EXPECT_EQ(file.getLength(), c.length) << c.flags;
    }
    EXPECT_FALSE(file_.open((folder_ / "missing").c_str(), readWrite));
    EXPECT_FALSE(StdioFile::fileExists((folder_ / "missing").c_str()));
    EXPECT_TRUE(StdioFile::fileExists(path_.c_str()));
}

TEST_F(StdioFileTest, StaysWithinTheFileWhenItSeeks) {
    const struct {
        int offset;
        int origin;
        std::int64_t place;  // from place 20; -1 when refused
    } cases[] = {{-10, 0, -1}, {10, 0, 10}, {100, 0, 40}, {-50, 1, 0}, {50, 1, 40},
                 {5, 1, 25},   {5, 2, -1},  {-50, 2, 0},  {-5, 2, 35}, {0, 3, -1}};
    for (const auto& c : cases) {
        ASSERT_TRUE(file_.seek(20, 0));
        EXPECT_EQ(file_.seek(c.offset, c.origin), c.place >= 0) << c.offset << " from " << c.origin;
        EXPECT_EQ(file_.tell(), c.place >= 0 ? c.place : 20) << c.offset << " from " << c.origin;
    }
}

TEST_F(StdioFileTest, ReadsAndCuts) {
    char bytes[50];
    EXPECT_EQ(file_.read(bytes, 1), -1);  // open for writing only
    EXPECT_TRUE(file_.truncate(3));
    ASSERT_TRUE(file_.open(path_.c_str(), StdioFile::OpenRead));
    EXPECT_EQ(file_.write("a", 1) == 1 && file_.flush(), false);
    EXPECT_EQ(file_.read(bytes, sizeof bytes), 3);
    EXPECT_EQ(file_.read(bytes, sizeof bytes), 0);
    EXPECT_EQ(file_.read(nullptr, 1), -1);
}

TEST_F(StdioFileTest, SaysWhichWriteDidNotFit) {
    const DiskFault full(path_, DiskFault::Full, 25);
    EXPECT_EQ(file_.write("0123456789", 10), 10);
    EXPECT_EQ(file_.write("0123456789", 10), 10);
    EXPECT_EQ(file_.write("0123456789", 10), -1);
}

TEST_F(StdioFileTest, ReadsAllLinesBlankOnesToo) {
    ASSERT_TRUE(file_.open(path_.c_str(), StdioFile::OpenReadWrite | StdioFile::OpenCreate | StdioFile::OpenTruncate));
    const std::string text = "first\n\nthird\nlast";
    file_.write(text.data(), static_cast<int>(text.size()));
    EXPECT_THAT(file_.readLines(), ElementsAre("first", "", "third", "last"));
}

TEST(StdioFile, DoesNothingWithoutAFile) {
    StdioFile file;
    char byte = 0;
    EXPECT_TRUE(file.close());
    EXPECT_EQ(file.read(&byte, 1), -1);
    EXPECT_EQ(file.write(&byte, 1), -1);
    EXPECT_EQ(file.tell(), -1);
    EXPECT_FALSE(file.flush() || file.seek(0, 0) || file.truncate(0) || file.open(nullptr, StdioFile::OpenRead));
    EXPECT_THAT(file.readLines(), ElementsAre());
}
