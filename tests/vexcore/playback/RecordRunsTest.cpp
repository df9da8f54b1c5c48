#include "vexcore/playback/RecordRuns.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "tests/vexcore/disks/PlainDisk.h"
#include "tests/vexcore/storage/TestRecorder.h"

using namespace vexcore;

TEST(RecordRuns, ReadNoIndexAgainThatHasNotChanged) {
    const RecordSource gate{"gate", "10.0.0.5", 3};
    const TempFolder folder;
    TestRecorder recorder({folder / ""}, 8, {gate});
    const std::int64_t yesterday = quenor::Clock::localWall() / quenor::Second - quenor::SecondsPerDay;
    recorder.camera.setTime(yesterday / quenor::SecondsPerDay * quenor::SecondsPerDay + 1000);
    const std::int64_t begin = recorder.camera.time();
    ASSERT_EQ(recorder.record(5), 0);
    recorder.storage.close();
    const std::string day = dayName(begin);
    const std::string index = RecordDay{folder / "", sourceFolderName(gate), day}.index();
    const auto anHourAgo = std::filesystem::last_write_time(index) - std::chrono::hours(1);
    std::filesystem::last_write_time(index, anHourAgo);
    RecentRuns recent;
    recent.readNext(recorder.disks, [] { return true; });

    RecordTimeline timeline(recorder.disks, gate);
    ASSERT_TRUE(timeline.load());
    std::fstream(index, std::ios::in | std::ios::out | std::ios::binary) << std::string(1000, '\xFF');
    std::filesystem::last_write_time(index, anHourAgo);
    ASSERT_EQ(findRuns(timeline, day)->size(), 1);
    EXPECT_EQ(findRuns(timeline, day)->front().end, begin + 5);
    std::filesystem::last_write_time(index, anHourAgo + std::chrono::seconds(1));
    EXPECT_TRUE(findRuns(timeline, day)->empty());
}

/// As when the process has no descriptors left for a moment.
template <class Place>
struct Busy : Place {
    using Place::Place;
    std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
        return isBusy ? nullptr : Place::open(path, use);
    }
    bool isBusy = true;
};

TEST(RecordRuns, KeepNoDayThatCouldNotBeRead) {
    const RecordSource gate{"gate", "10.0.0.5", 3};
    const TempFolder folder;
    TestRecorder recorder({folder / ""}, 8, {gate});
    ASSERT_EQ(recorder.record(5), 0);
    recorder.storage.close();
    const std::string index = RecordDay{folder / "", sourceFolderName(gate), dayName(0)}.index();
    std::filesystem::last_write_time(index, std::filesystem::last_write_time(index) - std::chrono::hours(1));
    const auto isReadLater = [&](const auto& disk) {
        RecordTimeline timeline({disk}, gate);
        ASSERT_TRUE(timeline.load());
        findRuns(timeline, dayName(0));
        disk->isBusy = false;
        const auto runs = findRuns(timeline, dayName(0));
        ASSERT_EQ(runs->size(), 1);
        EXPECT_GE(runs->front().end, 5);
    };
    isReadLater(std::make_shared<Busy<LocalDisk>>(folder / ""));
    isReadLater(std::make_shared<Busy<PlainDisk>>(folder / ""));
}

/// As on a full one, where the latest files take the room of the earliest.
TEST(RecordRuns, ReadAServerAgainWhereOneFileCameForAnother) {
    const RecordSource gate{"gate", "10.0.0.5", 3};
    const TempFolder folder;
    TestRecorder recorder({folder / ""}, 8, {gate});
    ASSERT_EQ(recorder.record(5), 0);
    recorder.storage.close();
    const RecordDay day{folder / "", sourceFolderName(gate), dayName(0)};
    RecordTimeline timeline({std::make_shared<PlainDisk>(folder / "")}, gate);
    ASSERT_TRUE(timeline.load());
    ASSERT_EQ(findRuns(timeline, day.day)->size(), 1);
    EXPECT_EQ(findRuns(timeline, day.day)->front().begin, 0);
    for (const auto& file : std::filesystem::directory_iterator(day.folder())) {
        if (isRecordFile(file.path().filename()))
            std::filesystem::rename(file.path(), day.file(recordFileName(day.source, 3600)));
    }
    EXPECT_EQ(findRuns(timeline, day.day)->front().begin, 3600);
}

/// A program that ends waits for it, and a day may take long.
TEST(RecentRuns, ReadNoMoreDaysOnceTheyAreToStop) {
    struct CountingDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
            if (path.ends_with(".index")) read.insert(path);
            return LocalDisk::open(path, use);
        }
        std::set<std::string> read;
    };
    const RecordSource gate{"gate", "10.0.0.5", 3};
    const TempFolder folder;
    TestRecorder recorder({folder / ""}, 8, {gate});
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    for (int days = 4; days > 0; --days) {
        recorder.camera.setTime(now - days * quenor::SecondsPerDay);
        ASSERT_EQ(recorder.record(2), 0);
    }
    recorder.storage.close();
    const auto disk = std::make_shared<CountingDisk>(folder / "");
    int looks = 0;
    RecentRuns().readNext({disk}, [&] { return ++looks < 3; });
    EXPECT_EQ(disk->read.size(), 2);
}
