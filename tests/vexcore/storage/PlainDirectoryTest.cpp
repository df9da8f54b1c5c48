#include "vexcore/Results.h"
#include "vexcore/storage/PlainDirectory.h"
#include "vexcore/storage/RecordRoom.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/vexcore/disks/PlainDisk.h"
#include "tests/vexcore/storage/TestRecorder.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"gate", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;

class PlainDirectoryTest : public testing::Test {
protected:
    std::unique_ptr<TestRecorder> start(const SourcePolicy& policy) {
        auto recorder = std::make_unique<TestRecorder>(std::vector{folder_ / ""}, 4, policy, DiskKind::Ftp);
        recorder->camera.setTime(Noon);
        return recorder;
    }
    std::vector<std::string> files() const {
        std::vector<std::string> names;
        const std::string folder = folder_ / "record/gate_10.0.0.5_3/2024-01-01";
        if (!std::filesystem::exists(folder)) return names;
        for (const auto& file : std::filesystem::directory_iterator(folder)) names.push_back(file.path());
        std::sort(names.begin(), names.end());
        return names;
    }
    const TempFolder folder_;
};

/// Remembers what it was asked for.
class ListingDisk : public PlainDisk {
public:
    using PlainDisk::PlainDisk;
    bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
        {
            std::unique_lock guard(mutex);
            asked.push_back(folder);
            changed.notify_all();
            const bool waits = std::count(together.begin(), together.end(), folder) > 0;
            const auto areAllAsked = [&] {
                return std::all_of(together.begin(), together.end(), [&](const std::string& other) {
                    return std::count(asked.begin(), asked.end(), other) > 0;
                });
            };
            if (fails || (waits && !changed.wait_for(guard, std::chrono::seconds(60), areAllAsked))) return false;
        }
        return PlainDisk::list(folder, entries);
    }
    Presence presenceOf(const std::string& path, quenor::FileState& state) override {
        asked.push_back(path);
        return LocalDisk::presenceOf(path, state);
    }
    std::vector<std::string> asked;
    std::vector<std::string> together;  // answered when all of these were asked for
    std::atomic<bool> fails{false};

private:
    std::mutex mutex;
    std::condition_variable changed;
};

}  // namespace

TEST_F(PlainDirectoryTest, RecordsPlainFilesAndMakesRoom) {
    const auto recorder = start({Gate});
    ASSERT_EQ(recorder->record(200), 0);
    recorder->storage.close();
    const auto names = files();
    EXPECT_THAT(names.size(), testing::AllOf(testing::Ge(3), testing::Le(6)));
    std::string all;
    for (const std::string& name : names) {
        std::ifstream file(name, std::ios::binary);
        all.append(std::istreambuf_iterator<char>(file), {});
    }
    EXPECT_TRUE(recorder->recorded.ends_with(all));
    // The name of this second is taken.
    recorder->camera.setTime(recorder->camera.time() - 1);
    std::ofstream(folder_ / "record/gate_10.0.0.5_3/2024-01-01/" +
                  recordFileName("gate_10.0.0.5_3", recorder->camera.time()));
    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    ASSERT_EQ(recorder->record(1), 0);
    EXPECT_TRUE(files().back().ends_with(".ts1"));
}

/// Otherwise an older file on another disk goes on, and is played before what the server has.
TEST_F(PlainDirectoryTest, TellsWhenItsNewestRecordingBegan) {
    const auto recorder = start({Gate});
    const auto directory = recorder->directories.directories()[0];
    EXPECT_EQ(directory->lastTime({Gate, Noon}), 0);
    ASSERT_EQ(recorder->record(25), 0);
    recorder->storage.close();
    const std::int64_t last = directory->lastTime({Gate, Noon + 25});
    EXPECT_TRUE(files().back().ends_with(recordFileName("gate_10.0.0.5_3", last))) << last;
    EXPECT_GT(last, Noon);
}

TEST_F(PlainDirectoryTest, NoticesWithinMinutesWhatSomebodyHasDeletedByHand) {
    quenor::ClockShift clock;
    SourcePolicy keeps{Gate};
    keeps.isCycle = false;
    const auto recorder = start(keeps);
    while (recorder->record(1) == 0) continue;
    for (const std::string& file : files()) std::filesystem::remove(file);
    clock.advance(5 * 60 * quenor::Second);
    ASSERT_EQ(recorder->record(1), Result::RecordNoRoom);
    recorder->directories.directories()[0]->turn(nullptr);
    EXPECT_EQ(recorder->record(5), 0);
}

/// Another recorder has made room there, and to count all takes a minute.
TEST_F(PlainDirectoryTest, CountsAnewWithinMinutesWhenWhatHadToGoWasGone) {
    struct FarDisk : ListingDisk {
        using ListingDisk::ListingDisk;
        bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
            clock.advance(20 * quenor::Second);
            return ListingDisk::list(folder, entries);
        }
        quenor::ClockShift clock;
    };
    const std::string day = folder_ / "record/gate_10.0.0.5_3/2024-01-01/";
    std::filesystem::create_directories(day);
    for (int i = 0; i < 4; ++i)
        std::ofstream(day + recordFileName("gate_10.0.0.5_3", Noon + i)) << std::string(100'000, 'x');
    DirectorySettings settings;
    settings.root = folder_ / "";
    settings.usableSpace = 400'000;
    settings.fileSize = 100'000;
    const auto disk = std::make_shared<FarDisk>(settings.root);
    const auto directory = std::make_shared<PlainDirectory>(settings, disk);
    directory->follow({{Gate}});
    directory->turn(nullptr);
    ASSERT_TRUE(directory->earliest());
    for (const std::string& file : files()) std::filesystem::remove(file);
    const auto findsRoom = [&] {
        RecordPlace place;
        std::shared_ptr<RecordDirectory> found;
        return findRoom({directory}, {Gate, Noon + 100}, true, place, found) == 0;
    };
    EXPECT_FALSE(findsRoom());
    disk->clock.advance(300 * quenor::Second);
    struct : StorageListener {
        void onDiskAlarm(const DiskAlarm&) override {}
    } listener;
    directory->tellFull(listener, Gate);
    directory->turn(nullptr);
    EXPECT_TRUE(findsRoom());
}

TEST_F(PlainDirectoryTest, DeletesNothingThatItCannotSee) {
    SourcePolicy keeps{Gate};
    keeps.isCycle = false;
    keeps.keepDays = 2;
    const auto recorder = start(keeps);
    ASSERT_EQ(recorder->record(20), 0);
    recorder->storage.close();
    const auto directory = recorder->directories.directories()[0];
    const std::size_t before = files().size();
    {
        const quenor::DiskFault gone(folder_ / "", quenor::DiskFault::Gone);
        directory->turn(recorder.get());
        directory->deleteOutdated(Noon + 10 * 86'400);
        EXPECT_FALSE(directory->isUsable());
        RecordPlace place;
        EXPECT_EQ(directory->createFile({}, place), Result::RecordNotReady);
    }
    directory->turn(recorder.get());
    EXPECT_THAT(recorder->alarms, testing::ElementsAre(1, 3, 1));
    directory->deleteOutdated(Noon + 2 * 86'400);
    EXPECT_EQ(files().size(), before);
    directory->deleteOutdated(Noon + 4 * 86'400);
    EXPECT_EQ(files().size(), 0);

    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    ASSERT_EQ(recorder->record(20), 0);
    recorder->storage.close();
    quenor::ClockShift clock;
    clock.setWall(quenor::Clock::wall() + 40 * 86'400'000'000);
    directory->turn(recorder.get());
    EXPECT_EQ(recorder->clockJumps, 1);
    directory->deleteOutdated(Noon + 40 * 86'400);
    EXPECT_GT(files().size(), 0);
}

TEST_F(PlainDirectoryTest, IsReadyWithoutAskingForEachFile) {
    const std::string camera = folder_ / "record/gate_10.0.0.5_3/", day = camera + "2024-01-01";
    const std::string empty = camera + "2023-12-31";
    std::filesystem::create_directories(day);
    std::filesystem::create_directories(empty);
    std::ofstream(empty + "/record.lock");  // of what was evidence
    for (int i = 0; i < 5; ++i) {
        std::ofstream(day + "/" + recordFileName("gate_10.0.0.5_3", Noon + i)) << std::string(1000, 'x');
    }
    DirectorySettings settings;
    settings.root = folder_ / "";
    settings.usableSpace = 1'005'000;
    settings.fileSize = 100'000;
    const auto disk = std::make_shared<ListingDisk>(settings.root);
    disk->together = {day, empty};
    PlainDirectory directory(settings, disk);
    directory.turn(nullptr);
    disk->together.clear();
    EXPECT_TRUE(directory.isUsable());
    EXPECT_EQ(directory.freeSpace(), 990'000);
    EXPECT_FALSE(std::filesystem::exists(empty));
    EXPECT_THAT(disk->asked, testing::Not(testing::Contains(testing::HasSubstr(".ts"))));
    {
        const quenor::DiskFault gone(settings.root, quenor::DiskFault::Gone);
        directory.turn(nullptr);
        EXPECT_FALSE(directory.isUsable());
    }
    disk->asked.clear();
    directory.turn(nullptr);
    EXPECT_TRUE(directory.isUsable());
    EXPECT_EQ(directory.freeSpace(), 990'000);
    EXPECT_THAT(disk->asked, testing::Not(testing::Contains(testing::HasSubstr("2024-01-01"))));

    // Counting anew holds up no camera, whatever comes of it.
    std::ofstream(day + "/" + recordFileName("gate_10.0.0.5_3", Noon + 5)) << std::string(1000, 'x');
    quenor::ClockShift clock;
    for (const bool fails : {true, false}) {
        clock.advance(quenor::MicrosecondsPerHour);
        disk->fails = fails;
        directory.turn(nullptr);
        EXPECT_TRUE(directory.isUsable());
        EXPECT_EQ(directory.freeSpace(), fails ? 990'000 : 989'010);
    }
}

TEST_F(PlainDirectoryTest, IsFullForACameraThatItRefusesForSeconds) {
    DirectorySettings settings;
    settings.root = folder_ / "";
    settings.usableSpace = 2'000'000;
    settings.fileSize = 100'000;
    PlainDirectory directory(settings, std::make_shared<ListingDisk>(settings.root));
    directory.turn(nullptr);
    directory.countWritten(1'000'000, 0);
    RecordPlace place;
    place.day = {settings.root, "gate_10.0.0.5_3", "2024-01-01"};
    quenor::ClockShift clock;
    for (int i = 0; i < 5; ++i) {
        clock.advance(60 * quenor::Second);
        EXPECT_FALSE(directory.isFullFor(place, 0)) << "but one now and then breaks";
    }
    EXPECT_EQ(directory.totalSpace(), 2'000'000);
    for (const bool isFull : {false, true}) {
        clock.advance(quenor::Second);
        directory.countWritten(1000, 0);  // of another camera
        EXPECT_EQ(directory.isFullFor(place, 0), isFull);
    }
    EXPECT_EQ(directory.totalSpace(), 902'000);
    // Some servers delete a file when the rest of it doesn't fit.
    directory.isFullFor(place, 500'000);
    EXPECT_EQ(directory.freeSpace(), 396'000);
}

/// As broken transfers leave them, which look like refusals of a full server.
TEST_F(PlainDirectoryTest, MakesRoomOfLittleFilesAlsoWhereFewMayGo) {
    const std::string day = folder_ / "record/gate_10.0.0.5_3/2024-01-01";
    std::filesystem::create_directories(day);
    for (int i = 0; i < 40; ++i)
        std::ofstream(day + "/" + recordFileName("gate_10.0.0.5_3", Noon + i)) << std::string(10'000, 'x');
    DirectorySettings settings;
    settings.root = folder_ / "";
    settings.usableSpace = 400'000;
    settings.fileSize = 100'000;
    const auto directory = std::make_shared<PlainDirectory>(settings, std::make_shared<ListingDisk>(settings.root));
    directory->follow({{Gate}});
    directory->turn(nullptr);
    for (int i = 0; i < 3; ++i) directory->room().judge(quenor::Clock::steady(), RoomWatch::Takes::Nothing);
    quenor::ClockShift clock;
    clock.advance(61 * quenor::Second);
    const RecordRequest request{Gate, Noon + 100};
    RecordPlace place;
    std::shared_ptr<RecordDirectory> found;
    EXPECT_EQ(findRoom({directory}, request, true, place, found), 0);
    EXPECT_EQ(files().size(), 29);
}

/// Each counts only now and then what the others have put there. All would see at once that it is too much, and each
/// delete that.
TEST_F(PlainDirectoryTest, DeletesNoMoreWhereSeveralRecordersBeganTogether) {
    DirectorySettings settings;
    settings.root = folder_ / "";
    settings.usableSpace = 80'000;
    settings.fileSize = 1000;
    std::vector<std::pair<RecordSource, std::shared_ptr<PlainDirectory>>> recorders;
    for (int i = 1; i <= 3; ++i) {
        const RecordSource camera{"gate", "10.0.0.5", i};
        const auto disk = std::make_shared<ListingDisk>(settings.root);
        recorders.emplace_back(camera, std::make_shared<PlainDirectory>(settings, disk));
        recorders.back().second->follow({{camera}});
    }
    quenor::ClockShift clock;
    std::ptrdiff_t fewest = 1000;
    for (int minute = 0; minute < 11 * 60; minute += 3) {
        for (const auto& [camera, directory] : recorders) directory->turn(nullptr);
        for (const auto& [camera, directory] : recorders) {
            RecordPlace place;
            std::shared_ptr<RecordDirectory> found;
            ASSERT_EQ(findRoom({directory}, {camera, Noon + 60 * minute}, true, place, found), 0);
            std::filesystem::create_directories(place.day.folder());
            std::ofstream(place.path()) << std::string(1000, 'x');
            directory->countWritten(1000, 0);
        }
        clock.advance(180 * quenor::Second);
        const std::filesystem::recursive_directory_iterator files(folder_ / "record");
        const auto isRecording = [](const auto& file) { return file.path().extension() == ".ts"; };
        if (minute > 7 * 60) fewest = std::min(fewest, std::count_if(begin(files), end(files), isRecording));
    }
    EXPECT_GT(fewest, 65);
}
