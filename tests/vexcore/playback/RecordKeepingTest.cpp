#include "vexcore/playback/RecordKeeping.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <future>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "tests/Await.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/playback/RecordSearch.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"gate", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

/// A camera that recorded a second at noon, at one, at two and soon after two, each in a file of its own.
class RecordKeepingTest : public testing::Test {
protected:
    RecordKeepingTest() {
        for (const int begin : {0, 3600, 7200, 7203}) {
            recorder_.camera.setTime(Noon + begin);
            const TestCamera::Second second = recorder_.camera.next();
            RecordBlock block;
            block.packets = second.bytes();
            block.time = second.stretch.time * 1'000'000;
            block.isKey = block.startsFile = true;
            block.stream = {640 + 7203 - begin, 480, 1};  // otherwise the last file would go on
            EXPECT_EQ(recorder_.storage.write(block), 0);
        }
        recorder_.storage.close();
    }
    std::vector<std::string> names() const {
        std::vector<std::string> names;
        const auto entries = DayIndex::of(recorder_.disks[0], day_)->read();
        for (const IndexEntry& entry : *entries) names.push_back(entry.head.fileName);
        return names;
    }

    const TempFolder folder_;
    TestRecorder recorder_{{folder_ / ""}, 20, {Gate}};
    const Disks& disks_ = recorder_.disks;
    const RecordDay day_{folder_ / "", sourceFolderName(Gate), "2024-01-01"};
};

}  // namespace

TEST_F(RecordKeepingTest, DeletesByNamesWhatIsNotLocked) {
    const auto before = names();
    ASSERT_EQ(before.size(), 4);
    ASSERT_EQ(setRecordsLocked(disks_, Gate, {Noon, Noon}, true), 0);
    EXPECT_FALSE(deleteRecordFiles(disks_, {before[0]}));
    EXPECT_TRUE(deleteRecordFiles(disks_, {before[1]}));
    EXPECT_FALSE(deleteRecordFiles(disks_, {before[1]}));
    EXPECT_FALSE(deleteRecordFiles(disks_, {"../" + before[0]}));
    EXPECT_EQ(names().size(), before.size() - 1);
    // It waits there without its pictures.
    EXPECT_EQ(std::ifstream(folder_ / "record/recycleBin/" + before[1]).get(), 0);
}

/// As after a power cut, when no recorder has looked at the day yet.
TEST_F(RecordKeepingTest, LocksEvidenceOfWhichADamagedIndexTellsNothing) {
    std::ofstream(day_.index(), std::ios::binary) << std::string(DayIndex::FreshLength, 'x');
    EXPECT_EQ(setRecordsLocked(disks_, Gate, {Noon, Noon}, true), 0);
    std::filesystem::remove(day_.index());
    EXPECT_EQ(setRecordsLocked(disks_, Gate, {Noon + 3600, Noon + 3600}, true), 0);
    const auto entries = DayIndex::of(recorder_.disks[0], day_)->read();
    EXPECT_EQ(std::count_if(entries->begin(), entries->end(), [](const auto& entry) { return entry.isLocked(); }), 4);
}

TEST_F(RecordKeepingTest, LocksEvidenceThoughAnotherDiskHangs) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    auto hanging = std::make_unique<quenor::DiskFault>(folder / "", quenor::DiskFault::Stuck);
    const auto check = std::async(std::launch::async, [&] { disk->check(); });
    hanging->awaitCall();
    quenor::ClockShift().advance(11'000'000);
    auto locking = std::async(std::launch::async, [&] {
        return setRecordsLocked({disk, disks_[0]}, Gate, {Noon, Noon}, true);
    });
    EXPECT_TRUE(comesTrue([&] { return locking.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    hanging = nullptr;
    EXPECT_LT(locking.get(), 0) << "nobody knows what lies there";
    EXPECT_TRUE(DayIndex::of(disks_[0], day_)->read()->front().isLocked());
}

/// Somebody may record there.
TEST_F(RecordKeepingTest, ClearsNothingWhereItCannotLook) {
    struct Closed : LocalDisk {
        Closed(const std::string& root, std::string folder) : LocalDisk(root), closed(std::move(folder)) {}
        bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
            return folder != closed && LocalDisk::list(folder, entries);
        }
        const std::string closed;
    };
    for (const std::string& folder : {day_.folder(), day_.sourceFolder()}) {
        const auto disk = std::make_shared<Closed>(folder_ / "", folder);
        ASSERT_EQ(disk->check(), Disk::Usable);
        EXPECT_LT(clearDevice({disk}, "gate"), 0) << folder;
    }
    EXPECT_EQ(names().size(), 4);
    EXPECT_EQ(clearDevice(disks_, "gate"), 0);
    EXPECT_FALSE(std::filesystem::exists(day_.sourceFolder()));
}

TEST_F(RecordKeepingTest, CountsDaysAndFiles) {
    // The camera was recorded on one day only: the second row is the first day on which it is too old.
    const std::pair<int, int> days[] = {{3, 0}, {4, 1}, {0, 0}, {-1, 1}};
    for (const auto& [later, outdated] : days) {
        std::vector<KeptCamera> cameras{{"gate", 3, 3}, {"gate", 4, 0}};
        EXPECT_EQ(countOutdatedDays(disks_, Noon + later * 86'400, cameras), 0);
        EXPECT_EQ(cameras[0].outdatedDays, outdated) << later;
        EXPECT_EQ(cameras[1].outdatedDays, 0);
    }
    EXPECT_EQ(countFiles(*disks_[0]), 4);
    EXPECT_EQ(countFiles(*disks_[0], "_10.0.0.5_"), 4);
    EXPECT_EQ(countFiles(*disks_[0], "garden"), 0);
}

TEST_F(RecordKeepingTest, LooksAfterDaysByHand) {
    ASSERT_EQ(setRecordsLocked(disks_, Gate, {Noon, Noon}, true), 0);
    EXPECT_TRUE(deleteIndexes(disks_, {}, "2024-01-01"));
    EXPECT_TRUE(removeStaleMarks(disks_));
    EXPECT_TRUE(std::filesystem::exists(day_.index()) && std::filesystem::exists(day_.lockMark()));
    ASSERT_EQ(setRecordsLocked(disks_, Gate, {Noon, Noon}, false), 0);
    std::ofstream(day_.lockMark()).close();
    EXPECT_TRUE(removeStaleMarks(disks_));
    EXPECT_FALSE(std::filesystem::exists(day_.lockMark()));

    EXPECT_EQ(deleteEarliestHours(disks_, {}, Noon), 0);
    EXPECT_EQ(deleteEarliestHours(disks_, {}, Noon + 86'400), 3);
    EXPECT_EQ(names().size(), 1);
    EXPECT_TRUE(deleteIndexes(disks_, {}, "2024-01-01"));
    EXPECT_FALSE(std::filesystem::exists(day_.index()));
}

/// The index tells of what is recorded some seconds later, and a damaged one tells nothing.
TEST_F(RecordKeepingTest, LeavesTheMarkToWhoRecordsEvidence) {
    const auto isMarked = [&] { return std::filesystem::exists(day_.lockMark()); };
    ASSERT_EQ(recorder_.storage.open(Gate, false), 0);
    recorder_.camera.setTime(Noon + 8000);
    recorder_.isLocked = true;
    ASSERT_EQ(recorder_.record(1), 0);
    ASSERT_TRUE(isMarked());
    EXPECT_EQ(setRecordsLocked(disks_, Gate, {Noon, Noon + 3600}, false), 0);
    EXPECT_TRUE(isMarked());
    EXPECT_EQ(deleteRecords(disks_, Gate, {Noon, Noon + 10}), 0);
    EXPECT_TRUE(isMarked());
    recorder_.storage.close();
    EXPECT_EQ(setRecordsLocked(disks_, Gate, {Noon, Noon + 3700}, false), 0);
    EXPECT_TRUE(isMarked());
    EXPECT_EQ(setRecordsLocked(disks_, Gate, {Noon, UINT32_MAX}, false), 0);
    EXPECT_FALSE(isMarked());
    EXPECT_EQ(setRecordsLocked(disks_, Gate, {Noon, UINT32_MAX}, true), 0);
    EXPECT_TRUE(isMarked());
}

TEST_F(RecordKeepingTest, DeletesNothingThatWasRecordedMeanwhile) {
    recorder_.busyDisks[0]->onMoving(names().back(), [&] {
        recorder_.camera.setTime(Noon + 7210);
        EXPECT_EQ(recorder_.storage.open(Gate, false), 0);
        EXPECT_EQ(recorder_.record(5), 0);
        recorder_.storage.close();
    });
    EXPECT_EQ(deleteRecords(disks_, Gate, {Noon + 7203, Noon + 7205}), 0);
    ASSERT_TRUE(recorder_.busyDisks[0]->awaitOther());
    EXPECT_TRUE(play(disks_, Gate, {Noon + 7205}) == recorder_.recorded);
}

TEST_F(RecordKeepingTest, LocksWhileSomebodyTakesTheMarkAway) {
    std::ofstream(day_.lockMark()).close();
    auto removed = disks_[0]->open(day_.lockMark(), FileUse::Alone);
    auto result = std::async(std::launch::async, [&] { return setRecordsLocked(disks_, Gate, {Noon, Noon}, true); });
    result.wait_for(std::chrono::milliseconds(100));
    std::filesystem::remove(day_.lockMark());
    removed = nullptr;
    EXPECT_EQ(result.get(), 0);
    EXPECT_TRUE(std::filesystem::exists(day_.lockMark()));
}

TEST_F(RecordKeepingTest, SaysWhatItCouldNotDelete) {
    const TimeSpan first{Noon, Noon + 10}, all{Noon, Noon + 86'000};
    const auto damage = [&] { std::ofstream(day_.index(), std::ios::in) << std::string(1000, 'x'); };
    const std::string name = names()[0], last = names()[3];
    damage();
    auto recorded = disks_[0]->open(day_.file(last), FileUse::Record);
    EXPECT_NE(deleteRecords(disks_, Gate, first), 0) << "somebody records into that day";
    EXPECT_TRUE(std::filesystem::exists(day_.file(name)));
    recorded = nullptr;
    EXPECT_EQ(deleteRecords(disks_, Gate, first), 0);
    EXPECT_FALSE(std::filesystem::exists(day_.file(name)));
    EXPECT_EQ(names().size(), 3);

    std::filesystem::remove(day_.index());
    recorded = disks_[0]->open(day_.file(last), FileUse::Record);
    EXPECT_NE(deleteRecords(disks_, Gate, all), 0);
    recorded = nullptr;
    EXPECT_EQ(deleteRecords(disks_, Gate, all), 0);
    EXPECT_FALSE(std::filesystem::exists(day_.file(last)));
    std::filesystem::remove(day_.index());
    EXPECT_EQ(deleteRecords(disks_, Gate, all), 0) << "there is nothing";
}
