/*
 * Checks the calls of FileConnector on a file that a simulated device holds open. The fixture
 * writes a small recording, starts the device with it and opens it, so each test begins at an open
 * file. The tests then write and read it, or query the numbers that the device keeps about it.
 * tell() changes how the device answers a numbered request, which brings out the failures.
 */
#include "vexcore/files/FileConnector.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/TempFolder.h"
#include "tests/vexcore/OlderDevice.h"
#include "vexcore/VideoInfo.h"

namespace vexcore {
namespace {

class OpenedFile : public testing::Test {
protected:
    void SetUp() override {
        std::ofstream(folder_ / "night.ts") << "recorded";
        device_ = std::make_unique<OlderDevice>(std::vector<std::string>{"--clip", folder_ / "night.ts"});
        file_ = std::make_unique<FileConnector>(device_->account());
        ASSERT_EQ(file_->open("night.ts", FileConnector::Source::device), 0);
    }

    // The order matters: members go in reverse, so the connector ends before its device, and the
    // folder with the recording goes last.
    const TempFolder folder_;
    std::unique_ptr<OlderDevice> device_;
    std::unique_ptr<FileConnector> file_;
};

TEST_F(OpenedFile, IsWrittenAndReadAgain) {
    EXPECT_EQ(file_->sendData(nullptr, 1), -4);
    // Counted from the start, this keeps "re" of "recorded". The 11 bytes written there reach
    // beyond the old end of 8, so the length becomes 2 + 11 = 13.
    ASSERT_EQ(file_->seek(2, 0), 0);
    EXPECT_EQ(file_->sendData("ceived anew", 11), 0);
    std::int64_t length = 0;
    EXPECT_EQ(file_->getLength(length), 0);
    EXPECT_EQ(length, 13);
    ASSERT_EQ(file_->seek(0, 0), 0);
    char bytes[20];
    EXPECT_EQ(file_->recallRead(bytes, sizeof bytes), 13);
    EXPECT_EQ(std::string_view(bytes, 13), "received anew");
    // 0 means the end of the file, not a failure.
    EXPECT_EQ(file_->recallRead(bytes, sizeof bytes), 0);
    // A code from the device is handed on as it is.
    device_->tell("654 result=-9");
    EXPECT_EQ(file_->sendData("x", 1), -9);
}

TEST_F(OpenedFile, TellsItsNumbers) {
    std::uint32_t value = 0, seconds = 0, first = 0, second = 0, third = 0;
    std::uint64_t one = 0, other = 0;
    VideoInfo info;
    EXPECT_EQ(file_->locateValue(5), 0);
    // Shows the body that the device received, which proves that the 5 was sent as XML.
    EXPECT_EQ(device_->tell("look 657"), R"({"look": "<FileValue Value=\"5\" />"})");
    EXPECT_EQ(file_->queryValue1(value), 0);
    EXPECT_EQ(file_->queryValue2(seconds), 0);
    EXPECT_EQ(file_->queryTriple(first, second, third), 0);
    EXPECT_EQ(file_->queryLong1(one), 0);
    EXPECT_EQ(file_->queryLong2(other), 0);
    EXPECT_EQ(file_->queryRecord(info), 0);
    EXPECT_EQ(value, 11U);
    EXPECT_EQ(seconds, 1'715'953'530U);
    EXPECT_EQ(std::tuple(first, second, third), std::tuple(12U, 13U, 14U));
    // 64-bit values arrive as two halves of 32 bits with the high one first; swapped halves would
    // give (2 << 32) + 1.
    EXPECT_EQ(one, (1ULL << 32) + 2);
    EXPECT_EQ(other, (3ULL << 32) + 4);
    EXPECT_EQ(std::tuple(info.getBitRate(), info.getHeight(), info.getBitCount(), info.getClrImportant()),
              std::tuple(4'000'000U, 1080U, 24U, 9U));

    // Eight bytes make two numbers where three are needed. The call fails as a whole and sets none
    // of them, so first is still 12. With times=1 the answer is given once.
    device_->tell("705 hex=0000000100000002 times=1");  // one number too few
    EXPECT_EQ(file_->queryTriple(first, second, third), -404);
    EXPECT_EQ(first, 12U);
    // Sixteen bytes make four numbers, of which the fourth is ignored, so a longer answer still
    // works.
    device_->tell("705 hex=00000001000000020000000300000004 times=1");  // and one more than we know
    EXPECT_EQ(file_->queryTriple(first, second, third), 0);
    EXPECT_EQ(std::tuple(first, second, third), std::tuple(1U, 2U, 3U));
}

}  // namespace
}  // namespace vexcore
