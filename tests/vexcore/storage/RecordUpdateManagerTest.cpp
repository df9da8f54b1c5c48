#include "vexcore/storage/RecordUpdateManager.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/vexcore/storage/TestRecorder.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"gate", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

/// A camera that has just recorded three seconds onto a disk, and goes on.
class RecordUpdateManagerTest : public testing::Test {
protected:
    RecordUpdateManagerTest() {
        recorder_.camera.setTime(Noon);
        EXPECT_EQ(recorder_.record(3), 0);
    }
    std::vector<IndexEntry> entries() const {
        const RecordDay day{folder_ / "", sourceFolderName(Gate), "2024-01-01"};
        const auto entries = DayIndex::of(recorder_.disks[0], day)->read();
        return entries == nullptr ? std::vector<IndexEntry>() : *entries;
    }
    /// Whether the index tells of all that was recorded, with its checksum.
    bool isAllSafe() const {
        std::int64_t size = 0;
        for (const IndexEntry& entry : entries()) size += entry.isClosed() ? entry.dataSize() : 0;
        return size == static_cast<std::int64_t>(recorder_.recorded.size());
    }

    const TempFolder folder_;
    TestRecorder recorder_{{folder_ / ""}, 20, {Gate}};
    RecordUpdateManager& writers_ = RecordUpdateManager::getInstance();
};

}  // namespace

TEST_F(RecordUpdateManagerTest, HasAllSafeAtOnceOnADisk) {
    writers_.setUpdateFlagOnDisk("/another");
    EXPECT_EQ(recorder_.record(1), 0);
    EXPECT_FALSE(isAllSafe());
    writers_.setUpdateFlagOnDisk(folder_ / "");
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(recorder_.record(1), 0);
        EXPECT_TRUE(isAllSafe());
    }
    EXPECT_EQ(entries().size(), 1);
    recorder_.storage.close();
    EXPECT_EQ(runRecords("check", folder_ / ""), "\n");
    EXPECT_EQ(play(recorder_.disks, Gate, {Noon}), recorder_.recorded);
}

TEST_F(RecordUpdateManagerTest, ClosesWhatIsRecordedOntoADisk) {
    writers_.closeWritersOnDisk("/another");
    EXPECT_FALSE(isAllSafe());
    writers_.closeWritersOnDisk("");
    EXPECT_TRUE(isAllSafe());
    EXPECT_EQ(recorder_.record(3), 0);
    EXPECT_EQ(entries().size(), 2);
    recorder_.storage.close();
    EXPECT_EQ(play(recorder_.disks, Gate, {Noon}), recorder_.recorded);
}
