#include "vexcore/Results.h"
#include "vexcore/storage/RecordStorage.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <random>
#include <sstream>
#include <thread>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/Await.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/disks/TestLogs.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/playback/RecordSearch.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"gate_1", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

class RecordStorageTest : public testing::Test {
protected:
    RecordStorageTest() {
        std::filesystem::create_directories(folder_ / "a");
        std::filesystem::create_directories(folder_ / "b");
    }
    void TearDown() override {
        for (const char* root : {"a", "b"}) {
            if (!std::filesystem::exists(folder_ / root + "/record")) continue;
            EXPECT_EQ(runRecords("check", folder_ / root), "\n");
        }
    }
    std::unique_ptr<TestRecorder> start(int files, SourcePolicy policy = {Gate},
                                        std::vector<std::string> names = {"a", "b"}) {
        for (std::string& name : names) name = folder_ / name;
        auto recorder = std::make_unique<TestRecorder>(names, files, policy);
        recorder->camera.setTime(Noon);
        return recorder;
    }

    const TempFolder folder_;
};

/// The letters by which a TestCamera marks each second.
std::string picturesOf(const std::string& packets) {
    std::string letters;
    for (char letter = 'a'; letter <= 'z'; ++letter) {
        if (packets.find(std::string(100, letter)) != std::string::npos) letters += letter;
    }
    std::sort(letters.begin(), letters.end(), [&](char one, char other) {
        return packets.find(std::string(100, one)) < packets.find(std::string(100, other));
    });
    return letters;
}

std::vector<RecordSegment> segmentsOf(const Disks& disks, RecordQuery query = {}) {
    std::vector<RecordFindings> found;
    EXPECT_EQ(searchRecords(disks, query, found), 0);
    return found.empty() ? std::vector<RecordSegment>() : found[0].segments;
}

}  // namespace

TEST_F(RecordStorageTest, PlaysBackWhatWasRecordedOnTwoDisks) {
    const auto recorder = start(20);
    ASSERT_EQ(recorder->record(100), 0);
    recorder->storage.close();
    for (const auto& disk : recorder->disks) {
        std::vector<std::string> folders;
        EXPECT_TRUE(listSources(*disk, Gate, folders) && folders.size() == 1);
    }
    EXPECT_TRUE(play(recorder->disks, Gate, {Noon}) == recorder->recorded);
    const std::string minute = play(recorder->disks, Gate, {Noon + 10, Noon + 69});
    EXPECT_EQ(recorder->recorded.find(minute) / (recorder->recorded.size() / 100), 10);
    EXPECT_EQ(minute.size() * 100 / recorder->recorded.size(), 60);

    const auto segments = segmentsOf(recorder->disks);
    ASSERT_EQ(segments.size(), 1);
    EXPECT_EQ(segments[0].begin, Noon);
    EXPECT_EQ(segments[0].end, Noon + 100);
    EXPECT_EQ(segments[0].size, static_cast<std::int64_t>(recorder->recorded.size()));
}

TEST_F(RecordStorageTest, FindsItsWayInARecording) {
    const auto recorder = start(20);
    ASSERT_EQ(recorder->record(50), 0);
    const std::size_t second = recorder->recorded.size() / 50;
    RecordPlayback playback;
    ASSERT_EQ(playback.open(recorder->disks, Gate, {Noon + 5}), 0);
    std::string piece(second, '\0');
    const auto next = [&] {
        const int count = playback.read(piece.data(), static_cast<int>(second));
        return count <= 0 ? count : static_cast<int>(recorder->recorded.find(piece.substr(0, count)) / second);
    };
    EXPECT_EQ(next(), 5);
    EXPECT_EQ(playback.locateTime(Noon + 33), 0);
    EXPECT_EQ(next(), 33);
    EXPECT_EQ(playback.locatePreviousKey(), 0);
    EXPECT_EQ(next(), 32);
    EXPECT_EQ(playback.locateNextKey(), 0);
    EXPECT_EQ(next(), 34);
    EXPECT_EQ(playback.locatePreviousKey(Noon + 12), 0);
    EXPECT_EQ(next(), 11);
    EXPECT_EQ(playback.locatePreviousKey(Noon + 5), Result::RecordBeforeBegin);
    for (int second_ = 11; second_ > 5; --second_) EXPECT_EQ(playback.locatePreviousKey(), 0) << second_;
    EXPECT_EQ(next(), 5);
    // What is still recorded comes when it is there.
    EXPECT_EQ(playback.locateTime(Noon + 48), 0);
    EXPECT_EQ(next(), 48);
    EXPECT_EQ(next(), -9);
    ASSERT_EQ(recorder->record(10), 0);
    EXPECT_EQ(next(), 49);
    EXPECT_EQ(playback.open({}, Gate, {Noon}), Result::RecordNoRoot);
    EXPECT_EQ(playback.open(recorder->disks, RecordSource{"other", "", 1}, {Noon}), Result::RecordNoDeviceList);
    EXPECT_EQ(playback.open(recorder->disks, Gate, {Noon + 5000}), Result::RecordNoData);
}

TEST_F(RecordStorageTest, FindsItsWayInWhatIsRecordedMeanwhile) {
    constexpr std::int64_t midnight = Noon + quenor::SecondsPerDay / 2;
    const auto recorder = start(20);
    recorder->camera.setTime(midnight - 12);
    ASSERT_EQ(recorder->record(6), 0);
    RecordPlayback steps, jumps;
    ASSERT_EQ(steps.open(recorder->disks, Gate, {Noon}), 0);
    ASSERT_EQ(jumps.open(recorder->disks, Gate, {Noon}), 0);
    const auto countKeys = [&] {
        int keys = 0;
        while (steps.locateNextKey() == 0) ++keys;
        return keys;
    };
    EXPECT_EQ(countKeys(), 4) << "behind the first one, and the last second is still growing";
    for (const int seconds : {3, 14, 30}) {
        ASSERT_EQ(recorder->record(seconds), 0);
        EXPECT_EQ(countKeys(), seconds);
    }
    // The camera has come to other disks and to another day.
    std::string piece(recorder->recorded.size() / 53, '\0');
    for (int second = 0; second < 53; second += 5) {
        EXPECT_EQ(jumps.locateTime(midnight - 12 + second), 0);
        EXPECT_EQ(jumps.read(piece.data(), static_cast<int>(piece.size())), piece.size());
        EXPECT_EQ(recorder->recorded.find(piece) / piece.size(), second);
    }
}

TEST_F(RecordStorageTest, MakesRoomByTheEarliestAndKeepsWhatIsLocked) {
    const auto recorder = start(4);
    ASSERT_EQ(recorder->record(20), 0);
    ASSERT_EQ(setRecordsLocked(recorder->disks, Gate, {Noon + 1, Noon + 2}, true), 0);
    ASSERT_EQ(recorder->record(300), 0);
    auto segments = segmentsOf(recorder->disks);
    ASSERT_GE(segments.size(), 2);
    EXPECT_EQ(segments.front().begin, Noon);
    EXPECT_EQ(segments.back().end, Noon + 319);  // the last second is still growing
    EXPECT_GT(segments.back().begin, Noon + 200);

    // When all is locked, nothing goes and somebody hears of it.
    recorder->isLocked = true;
    int result = 0;
    for (int i = 0; i < 300 && result == 0; ++i) result = recorder->record(1);
    EXPECT_EQ(result, Result::RecordNoRoom);
    EXPECT_THAT(recorder->alarms, testing::Contains(6));
    const auto before = segmentsOf(recorder->disks);
    EXPECT_EQ(recorder->record(1), Result::RecordNoRoom);
    EXPECT_EQ(segmentsOf(recorder->disks).size(), before.size());
    recorder->storage.close();
    for (const auto& segment : segmentsOf(recorder->disks)) EXPECT_TRUE(segment.isLocked || segment.begin < Noon + 20);
    // An application may delete what is locked.
    ASSERT_EQ(deleteRecords(recorder->disks, Gate, {Noon, Noon + 400}), 0);
    recorder->isLocked = false;
    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    EXPECT_EQ(recorder->record(5), 0);
}

TEST_F(RecordStorageTest, MakesRoomByTheOnlyFileAlsoWhenItHasGoneOnInIt) {
    const auto recorder = start(1, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(3), 0);
    recorder->storage.close();
    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    EXPECT_EQ(recorder->record(30), 0);
}

TEST_F(RecordStorageTest, KeepsEvidenceWhoseIndexIsBroken) {
    auto recorder = start(4, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(15), 0);
    ASSERT_EQ(setRecordsLocked(recorder->disks, Gate, {Noon + 5, Noon + 6}, true), 0);
    const auto index = DayIndex::of(recorder->disks[0], {folder_ / "a", "gate_1_10.0.0.5_3", "2024-01-01"});
    const char nonsense = 7;
    ASSERT_TRUE(recorder->disks[0]
                    ->open(index->path(), FileUse::Change)
                    ->write(&nonsense, 1, index->read()->front().items[1].place + 1));
    ASSERT_EQ(recorder->record(100), 0);
    recorder->storage.close();
    recorder = start(4, {Gate}, {"a"});  // the index is whole again then
    RecordQuery locked;
    locked.onlyLocked = true;
    const auto segments = segmentsOf(recorder->disks, locked);
    ASSERT_EQ(segments.size(), 1);
    EXPECT_EQ(segments[0].begin, Noon);
}

TEST_F(RecordStorageTest, LogsWhatHadToGoAndWhichIndexWasBroken) {
    const TestLogs logs;
    auto recorder = start(4, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(100), 0);
    recorder = nullptr;
    EXPECT_THAT(logs.read("cleanSpace"), testing::HasSubstr("_20240101120000.ts] deleted to make room for gate_1_"));
    const std::string index = folder_ / "a/record/gate_1_10.0.0.5_3/2024-01-01/gate_1_10.0.0.5_3_2024-01-01.index";
    ASSERT_TRUE(std::filesystem::exists(index));
    std::ofstream(index) << "no index";
    recorder = start(4, {Gate}, {"a"});
    EXPECT_THAT(logs.read("parserIndexLog"),
                testing::AllOf(testing::HasSubstr(".index] is damaged as a whole\n"),
                               testing::HasSubstr(".index] 4 recordings stood in none: written anew\n")));
}

TEST_F(RecordStorageTest, GoesOnOnAnotherDisk) {
    const auto recorder = start(20);
    for (const auto kind : {quenor::DiskFault::ReadOnly, quenor::DiskFault::Gone}) {
        ASSERT_EQ(recorder->record(25), 0);
        {
            const quenor::DiskFault fault(folder_ / "a", kind);
            ASSERT_EQ(recorder->record(25), 0);
        }
        for (const auto& directory : recorder->directories.directories()) directory->turn(nullptr);
    }
    recorder->storage.close();
    const std::string played = play(recorder->disks, Gate, {Noon});
    EXPECT_EQ(played.size(), recorder->recorded.size());
    EXPECT_TRUE(played == recorder->recorded);
}

/// Where an application also searches, two threads look after each disk.
TEST_F(RecordStorageTest, FindsTheLastSecondThoughAnotherThreadSawTheDiskWorkAgain) {
    const auto recorder = start(5, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(5), 0);
    const auto directory = recorder->directories.directories()[0];
    recorder->directories.stop();
    {
        const quenor::DiskFault fault(folder_ / "a", quenor::DiskFault::ReadOnly);
        recorder->storage.close();
    }
    EXPECT_EQ(recorder->disks[0]->check(), Disk::Usable);
    directory->turn(nullptr);
    EXPECT_EQ(segmentsOf(recorder->disks).at(0).end, Noon + 5);
}

TEST(RecordStorage, GoesOnWhenOthersFillTheDisk) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=6m none $TMPDIR")) return;
    for (const bool isStick : {false, true}) {
        const TempFolder folder;
        std::optional<quenor::DiskFault> stick;
        if (isStick) stick.emplace(folder / "", quenor::DiskFault::Grudging);
        for (const int begin : {43'000, 44'000}) {  // the second one is started on the full disk
            TestRecorder recorder({folder / ""}, 30, {Gate});
            recorder.camera.setTime(Noon + begin);
            ASSERT_EQ(recorder.record(150), 0);
            std::ofstream other(folder / "other", std::ios::binary | std::ios::app);
            while (other.write(std::string(4096, 'x').data(), 4096).flush()) continue;
            EXPECT_EQ(recorder.record(800), 0) << isStick;  // over midnight, which needs another index, and round it
            recorder.storage.close();
            const auto segments = segmentsOf(recorder.disks);
            EXPECT_EQ(segments.size(), 1);
            EXPECT_GT(segments[0].end - segments[0].begin, isStick ? 100 : 150);
            EXPECT_TRUE(recorder.recorded.ends_with(play(recorder.disks, Gate, {Noon})));
        }
        EXPECT_EQ(runRecords("check", folder / ""), "\n");
    }
}

TEST(RecordStorage, BeginsOnceOthersHaveLeftRoomOnTheDisk) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=6m none $TMPDIR")) return;
    const TempFolder folder;
    std::ofstream other(folder / "other", std::ios::binary);
    while (other.write(std::string(4096, 'x').data(), 4096).flush()) continue;
    quenor::ClockShift clock;
    TestRecorder recorder({folder / ""}, 30, {Gate});
    recorder.camera.setTime(Noon);
    EXPECT_NE(recorder.record(1), 0);
    std::filesystem::remove(folder / "other");
    other.close();
    clock.advance(61'000'000);
    recorder.directories.directories()[0]->turn(nullptr);
    EXPECT_EQ(recorder.record(200), 0);
    recorder.storage.close();
    EXPECT_TRUE(play(recorder.disks, Gate, {Noon}) == recorder.recorded);
}

TEST_F(RecordStorageTest, DeletesNothingForFilesThatItCantUse) {
    const auto recorder = start(8, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(50), 0);
    recorder->storage.close();
    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    const RecordDay next{folder_ / "a", "gate_1_10.0.0.5_3", "2024-01-02"};
    std::filesystem::create_directories(next.folder());
    std::ofstream(next.index()).close();
    std::filesystem::resize_file(next.index(), 64 << 20);  // no index is so long
    recorder->camera.setTime(Noon + 86'400);
    for (int i = 0; i < 30; ++i) EXPECT_EQ(recorder->record(1), Result::RecordIndexOpenFailed);
    EXPECT_EQ(play(recorder->disks, Gate, {Noon}), recorder->recorded);
    std::filesystem::remove(next.index());
    EXPECT_EQ(recorder->record(20), 0);
}

TEST_F(RecordStorageTest, GoesOnWhenAnApplicationHasMadeRoom) {
    SourcePolicy keeps{Gate};
    keeps.isCycle = false;
    const auto recorder = start(4, keeps, {"a"});
    while (recorder->record(1) == 0) continue;
    ASSERT_EQ(recorder->record(1), Result::RecordNoRoom);
    ASSERT_EQ(deleteRecords(recorder->disks, Gate, {Noon, Noon + 15}), 0);
    recorder->directories.directories()[0]->turn(nullptr);
    EXPECT_EQ(recorder->record(5), 0);
}

TEST_F(RecordStorageTest, LocksNothingThatIsBeingDeleted) {
    const auto recorder = start(8, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(35), 0);
    recorder->storage.close();
    const auto directory = recorder->directories.directories()[0];
    const auto oldest = directory->earliest();
    ASSERT_TRUE(oldest);
    const auto isLocked = [&] { return segmentsOf(recorder->disks)[0].isLocked; };
    bool wasLocked = false;
    std::thread deleting, locking;
    {
        quenor::DiskFault slow(folder_ / "a/record/recycleBin", quenor::DiskFault::Stuck);
        deleting = std::thread([&] { directory->recycle(*oldest, "by a test"); });
        slow.awaitCall();
        locking = std::thread([&] {
            setRecordsLocked(recorder->disks, Gate, {Noon, Noon + 5}, true);
            wasLocked = isLocked();
        });
    }
    locking.join();
    deleting.join();
    EXPECT_EQ(isLocked(), wasLocked);
}

TEST_F(RecordStorageTest, SurvivesThatWhatItPlaysIsDeleted) {
    const auto recorder = start(20, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(50), 0);
    recorder->storage.close();
    RecordPlayback playback;
    ASSERT_EQ(playback.open(recorder->disks, Gate, {Noon + 45}), 0);
    const RecordDay day{folder_ / "a", "gate_1_10.0.0.5_3", "2024-01-01"};
    std::filesystem::remove(day.index());
    std::string piece(2 * TestRecorder::FileSize, '\0');
    const auto read = [&] { return playback.read(piece.data(), static_cast<int>(piece.size())); };
    EXPECT_GT(read(), 0);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(read(), 0);
    std::filesystem::remove_all(day.sourceFolder());
    for (int i = 0; i < 2; ++i) EXPECT_EQ(read(), 0);
    EXPECT_EQ(playback.locateNextKey(), Result::RecordReadEnd);
    EXPECT_EQ(playback.locateTime(Noon + 5000), Result::RecordNoData);
    EXPECT_EQ(playback.locatePreviousKey(), 0);
    EXPECT_EQ(read(), Result::RecordIoError);
    EXPECT_EQ(read(), 0);
}

TEST_F(RecordStorageTest, IsPlayedWhileItIsRecordedOverMidnight) {
    const auto recorder = start(20);
    recorder->camera.setTime(Noon + 43'170);
    ASSERT_EQ(recorder->record(5), 0);
    RecordPlayback playback;
    ASSERT_EQ(playback.open(recorder->disks, Gate, {Noon}), 0);
    std::string piece(TestRecorder::FileSize, '\0'), played;
    const auto playOn = [&] {
        int count = 0;
        while ((count = playback.read(piece.data(), static_cast<int>(piece.size()))) > 0)
            played.append(piece, 0, count);
        return count;
    };
    for (int second = 0; second < 50; ++second) {
        ASSERT_EQ(recorder->record(1), 0);
        EXPECT_EQ(playOn(), -9) << second;
    }
    recorder->storage.close();
    EXPECT_EQ(playOn(), 0);
    EXPECT_EQ(played, recorder->recorded);
}

/// At midnight all end their files at once, and soon after that the full ones, too. A disk takes long to make them
/// safe.
TEST_F(RecordStorageTest, BeginsAFileWhileThoseOfOtherCamerasEnd) {
    const RecordSource yard{"yard_1", "10.0.0.6", 1};
    const std::int64_t midnight = Noon + quenor::SecondsPerDay / 2;
    for (const auto& [name, end] : {std::pair<std::string, std::int64_t>{"a", Noon}, {"b", midnight}}) {
        const auto recorder = start(20, {Gate}, {name});
        recorder->directories.setPolicy({yard});
        RecordStorage other(recorder->directories, *recorder);
        ASSERT_EQ(other.open(yard, false), 0);
        recorder->camera.setTime(end - 10);
        for (int i = 0; i < 10; ++i) {  // then a file is full
            const TestCamera::Second second = recorder->camera.next();
            ASSERT_EQ(recorder->storage.write(second.block()), 0);
            ASSERT_EQ(other.write(second.block()), 0);
            recorder->recorded += second.packets;
        }
        std::vector<std::unique_ptr<quenor::DiskFault>> busy;
        for (const RecordSource& source : {Gate, yard}) {
            const std::string day = folder_ / name + "/record/" + sourceFolderName(source) + "/2024-01-01";
            for (const auto& entry : std::filesystem::directory_iterator(day)) {
                if (isRecordFile(entry.path().filename()))
                    busy.push_back(std::make_unique<quenor::DiskFault>(entry.path(), quenor::DiskFault::Stuck));
            }
        }
        const TestCamera::Second next = recorder->camera.next();
        auto ending = std::async(std::launch::async, [&] { return recorder->storage.write(next.block()); });
        busy.front()->awaitCall();
        auto beginning = std::async(std::launch::async, [&] { return other.write(next.block()); });
        EXPECT_EQ(beginning.wait_for(LongestWait), std::future_status::ready);
        busy.clear();
        EXPECT_EQ(ending.get(), 0);
        EXPECT_EQ(beginning.get(), 0);
        other.close();
        EXPECT_TRUE(play(recorder->disks, yard, {end - 10}) == recorder->recorded + next.packets);
    }
}

TEST_F(RecordStorageTest, LeavesADiskAtOnceThatIsForOthersNow) {
    const auto recorder = start(20);
    const auto isUsed = [&](const DirectorySettings& disk) {
        return std::filesystem::exists(disk.root + "/record/" + sourceFolderName(Gate));
    };
    ASSERT_EQ(recorder->record(3), 0);
    std::vector<DirectorySettings> disks;
    for (const auto& directory : recorder->directories.directories()) disks.push_back(directory->settings());
    ASSERT_NE(isUsed(disks[0]), isUsed(disks[1]));
    (isUsed(disks[0]) ? disks[0] : disks[1]).group = 1;
    recorder->directories.setDirectories(disks);
    ASSERT_EQ(recorder->record(1), 0);
    EXPECT_TRUE(isUsed(disks[0]) && isUsed(disks[1]));
}

/// Linux takes what some write without asking the disk, so that it seems to work.
TEST_F(RecordStorageTest, BeginsNoFileOnADiskThatHoldsOthersUp) {
    quenor::ClockShift clock;
    const auto recorder = start(20);
    const auto disks = recorder->directories.directories();
    const auto beginThree = [&](const char* device) {
        const RecordDirectory::Waiting waiting(*disks[0]);
        clock.advance(AnswerWatch::LongestWait + quenor::Second);
        disks[1]->turn(nullptr);  // its thread may have looked at it just then, and it would seem to hang, too
        for (int camera = 1; camera <= 3; ++camera) {
            const RecordDirectory::Waiting answered(*disks[0]);
            const RecordSource source{device, "10.0.0.6", camera};
            recorder->directories.setPolicy({source});
            RecordStorage storage(recorder->directories, *recorder);
            ASSERT_EQ(storage.open(source, false), 0);
            ASSERT_EQ(storage.write(recorder->camera.next().block()), 0);
            EXPECT_TRUE(std::filesystem::exists(folder_ / "b/record/" + sourceFolderName(source)));
        }
    };
    beginThree("yard");
    ASSERT_EQ(recorder->record(450), 0);  // both are full then
    beginThree("hall");
}

TEST_F(RecordStorageTest, KeepsTheOrderOfShortRecordingsOnTwoDisks) {
    std::string recorded;
    for (int start = 0; start < 3; ++start) {
        const auto recorder = this->start(20);
        recorder->camera.setTime(Noon + start * 100);
        for (int i = 0; i < 5; ++i) {
            ASSERT_EQ(recorder->record(4), 0);
            recorder->storage.close();
            ASSERT_EQ(recorder->storage.open(Gate, false), 0);
        }
        recorder->storage.close();
        recorded += recorder->recorded;
        EXPECT_EQ(play(recorder->disks, Gate, {Noon}), recorded);
    }
}

/// Otherwise that would be played behind what is recorded next.
TEST_F(RecordStorageTest, GoesOnInNoFileThatIsOlderThanWhatCameHomeFromABackupDisk) {
    const struct {
        const char* disk;
        std::int64_t begin;
        int seconds;
    } copies[] = {{"a", Noon + 10, 1}, {"b", Noon + 4, 0}};  // the second one right behind it, of a moment
    for (const auto& [disk, begin, seconds] : copies) {
        SCOPED_TRACE(disk);
        auto recorder = start(20, {Gate}, {disk});
        ASSERT_EQ(recorder->record(4), 0);
        std::string recorded = recorder->recorded;
        recorder->storage.close();
        {
            TestCamera backedUp(begin);
            TestCamera::Second second = backedUp.next();
            second.stretch.seconds = seconds;
            RecordRequest copy{Gate, begin};
            copy.isCopy = true;
            RecordPlace place;
            std::shared_ptr<RecordDirectory> directory;
            ASSERT_EQ(recorder->directories.createFile(copy, false, place, directory), 0);
            RecordWriter writer(place);
            ASSERT_EQ(writer.open(), 0);
            ASSERT_EQ(writer.write(second.bytes(), second.stretch), 0);
            recorded += second.packets;
        }
        recorder = start(20, {Gate}, {disk});
        recorder->camera.setTime(Noon + 20);
        ASSERT_EQ(recorder->record(4), 0);
        recorder->storage.close();
        EXPECT_EQ(picturesOf(play(recorder->disks, Gate, {Noon})), picturesOf(recorded + recorder->recorded));
    }
}

/// Another program may have recorded the camera meanwhile. A film of the day would show this before that.
TEST_F(RecordStorageTest, GoesOnInNoFileThatIsOlderThanOneOnAnotherDisk) {
    const auto recorder = start(4);
    ASSERT_EQ(recorder->record(5), 0);
    recorder->storage.close();
    RecordStorage other(recorder->directories, *recorder, true);
    ASSERT_EQ(other.open(Gate, false), 0);
    for (int i = 0; i < 5; ++i) {
        const TestCamera::Second second = recorder->camera.next();
        ASSERT_EQ(other.write(second.block()), 0);
        recorder->recorded += second.packets;
    }
    other.close();
    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    ASSERT_EQ(recorder->record(5), 0);
    recorder->storage.close();
    EXPECT_EQ(picturesOf(play(recorder->disks, Gate, {Noon})), picturesOf(recorder->recorded));
}

TEST_F(RecordStorageTest, GoesOnInNoOlderFileWhenItsNewestHasGoneAndAnotherDiskHangs) {
    quenor::ClockShift clock;
    const auto recorder = start(4);
    RecordStorage other(recorder->directories, *recorder, true);
    const auto record = [&](RecordStorage& storage) {
        ASSERT_EQ(storage.open(Gate, false), 0);
        for (int i = 0; i < 5; ++i) ASSERT_EQ(storage.write(recorder->camera.next().block()), 0);
        storage.close();
    };
    record(recorder->storage);
    record(other);
    record(recorder->storage);
    ASSERT_EQ(deleteRecords(recorder->disks, Gate, {Noon + 10, Noon + 15}), 0);
    {
        const RecordDirectory::Waiting waiting(*recorder->directories.directories()[0]);
        clock.advance(11 * quenor::Second);
        record(recorder->storage);
    }
    EXPECT_EQ(picturesOf(play(recorder->disks, Gate, {Noon})), "stuvwxyzabhijkl");
}

TEST_F(RecordStorageTest, GoesOnInNoFileFromBeforeItsCameraWasInAnotherGroup) {
    const auto recorder = start(4);
    std::vector<DirectorySettings> disks;
    for (const auto& directory : recorder->directories.directories()) disks.push_back(directory->settings());
    for (const int other : {1, 0, 1}) {
        disks[other].group = 1;
        disks[1 - other].group = 0;
        recorder->directories.setDirectories(disks);
        RecordStorage afterAStart(recorder->directories, *recorder);
        ASSERT_EQ(afterAStart.open(Gate, false), 0);
        for (int i = 0; i < 5; ++i) {
            const TestCamera::Second second = recorder->camera.next();
            ASSERT_EQ(afterAStart.write(second.block()), 0);
            recorder->recorded += second.packets;
        }
    }
    EXPECT_EQ(picturesOf(play(recorder->disks, Gate, {Noon})), picturesOf(recorder->recorded));
}

/// One of the disks has the newest file by that clock, and its last one is older than what the other disk has.
TEST_F(RecordStorageTest, GoesOnInNoFileThatIsOlderThanOneFromBeforeItsClockWentBack) {
    const auto recorder = start(20);
    const auto record = [&](std::int64_t begin, int seconds) {
        recorder->camera.setTime(Noon + begin);
        ASSERT_EQ(recorder->record(seconds), 0);
    };
    record(100, 2);
    record(0, 22);
    recorder->storage.close();
    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    record(206, 2);
    recorder->storage.close();
    EXPECT_EQ(picturesOf(play(recorder->disks, Gate, {Noon})), "stuvwxyzabmnopcdefghijklqr");
}

/// In the hour that comes twice, another disk may have got what was recorded in between.
TEST_F(RecordStorageTest, GoesOnInNoFileOfSummerWhenClocksHaveGoneBack) {
    const auto recorder = start(20);
    for (const bool isSummer : {true, false}) {
        recorder->isSummer = isSummer;
        for (int i = 0; i < 2; ++i) {
            ASSERT_EQ(recorder->storage.open(Gate, false), 0);
            ASSERT_EQ(recorder->record(2), 0);
            recorder->storage.close();
        }
    }
    std::size_t files = 0;
    for (const auto& disk : recorder->disks) {
        const auto entries = DayIndex::of(disk, {disk->root(), sourceFolderName(Gate), dayName(Noon)})->read();
        files += entries == nullptr ? 0 : entries->size();
    }
    EXPECT_EQ(files, 2);
}

TEST_F(RecordStorageTest, StartsFilesAtMidnightAndWithKeyPictures) {
    const auto recorder = start(20);
    recorder->camera.setTime(Noon + 43'190);
    ASSERT_EQ(recorder->record(20), 0);
    std::set<std::string> days;
    EXPECT_EQ(searchDays(recorder->disks, Gate, {Noon}, days), 0);
    EXPECT_THAT(days, testing::ElementsAre("2024-01-01", "2024-01-02"));
    EXPECT_TRUE(play(recorder->disks, Gate, {Noon + 43'190}).size() >= recorder->recorded.size() * 19 / 20);

    recorder->storage.close();
    RecordBlock block;
    EXPECT_EQ(recorder->storage.write(block), Result::RecordWriteFailed);
    ASSERT_EQ(recorder->storage.open(Gate, false), 0);
    EXPECT_EQ(recorder->storage.write(block), Result::RecordFrameDropped);
    EXPECT_EQ(recorder->storage.open({"..", "", 1}, false), Result::InvalidDevice);
}

TEST_F(RecordStorageTest, FindsAllAfterEachOfFiftyKills) {
    std::mt19937 random(7);
    std::int64_t time = Noon;
    for (int round = 0; round < 50; ++round) {
        int progress[2];
        ASSERT_EQ(pipe(progress), 0);
        const pid_t recorder = fork();
        if (recorder == 0) {
            const auto running = start(120);
            running->camera.setTime(time);
            for (std::int64_t second = time; running->record(1) == 0; ++second) {
                if (write(progress[1], &second, sizeof second) != sizeof second) break;
            }
            _exit(1);
        }
        close(progress[1]);
        std::int64_t last = 0;
        const int seconds = 1 + static_cast<int>(random() % 30);
        for (int i = 0; i < seconds; ++i) ASSERT_EQ(read(progress[0], &last, sizeof last), sizeof last);
        usleep(random() % 3000);  // anywhere between two reports
        kill(recorder, SIGKILL);
        waitpid(recorder, nullptr, 0);
        for (std::int64_t more; read(progress[0], &more, sizeof more) == sizeof more;) last = more;
        close(progress[0]);

        const auto next = start(120);
        const auto segments = segmentsOf(next->disks);
        ASSERT_EQ(segments.size(), 1) << round;
        EXPECT_EQ(segments[0].begin, Noon) << round;
        EXPECT_GE(segments[0].end, last) << round;
        time = last + 2;
    }
}

TEST_F(RecordStorageTest, TellsOnceThatItCantKeepWhereDisksAreMounted) {
    if (!quenor::isInNamespace("")) return;
    for (const char* name : {"a", "b"})
        ASSERT_EQ(quenor::runProgram("mount", {"-t", "tmpfs", "none", folder_ / name}), 0);
    std::ofstream(folder_ / "program") << "no folder";
    quenor::Settings::instance().programFolder = folder_ / "program";
    quenor::Settings::instance().logFolder = folder_ / "log";
    const auto recorder = start(5);
    EXPECT_EQ(recorder->lostPlaces, 1);
    EXPECT_EQ(recorder->record(3), 0) << "it records all the same";
    std::stringstream log;
    log << std::ifstream(folder_ / "log/recordDir.log").rdbuf();
    const std::string text = log.str(), event = "recorddisks.txt can't be written";
    EXPECT_NE(text.find(event), std::string::npos) << text;
    EXPECT_EQ(text.find(event), text.rfind(event)) << text;
}

TEST_F(RecordStorageTest, DeletesByAgeUnlessTheClockJumped) {
    constexpr std::int64_t hour = 3'600'000'000;
    quenor::ClockShift clock;
    const std::int64_t zone = quenor::Clock::localWall() - quenor::Clock::wall();
    clock.setWall((Noon + 100) * 1'000'000 - zone);
    SourcePolicy keeps{Gate, 0, false, 2};
    const auto recorder = start(5, keeps, {"a"});
    ASSERT_EQ(recorder->record(30), 0);
    recorder->storage.close();
    const DirectorySettings settings = recorder->directories.directories()[0]->settings();
    recorder->directories.stop();  // no thread but this one sees the hours pass
    std::unique_ptr<RecordDirectory> directory;
    const auto startAgain = [&] {
        directory = std::make_unique<IndexedDirectory>(settings, recorder->disks[0]);
        directory->follow({keeps});
    };
    const auto deleteOld = [&] {
        directory->turn(recorder.get());
        directory->deleteOutdated(quenor::Clock::localWall() / 1'000'000);
        return segmentsOf(recorder->disks).size();
    };
    startAgain();
    for (int i = 0; i < 47; ++i) {
        clock.advance(hour);
        ASSERT_EQ(deleteOld(), 1) << i;
    }
    EXPECT_EQ(recorder->clockJumps, 0);
    const std::int64_t right = quenor::Clock::wall();
    clock.setWall(right + 40 * 24 * hour);
    directory->deleteOutdated(quenor::Clock::localWall() / 1'000'000);
    EXPECT_EQ(segmentsOf(recorder->disks).size(), 1) << "nobody has looked at the clock since";
    const std::string remembered = folder_ / "a/record/clock", aside = folder_ / "clock";
    std::filesystem::rename(remembered, aside);
    std::filesystem::create_directory(remembered);
    EXPECT_EQ(deleteOld(), 1) << "what time the disk remembers can't be read now";
    std::filesystem::remove(remembered);
    std::filesystem::rename(aside, remembered);
    EXPECT_EQ(deleteOld(), 1);  // at once, however recently somebody looked at the clock
    EXPECT_EQ(recorder->clockJumps, 1);
    clock.setWall(right + hour / 2);
    EXPECT_EQ(deleteOld(), 1);  // it is right again
    clock.setWall(right + 40 * 24 * hour);
    // Somebody has a day to see it, however often the recorder is started anew.
    for (int i = 0; i < 4; ++i) {
        startAgain();
        for (int minute = 0; minute < 5 * 60; minute += 20) {
            ASSERT_EQ(deleteOld(), 1) << i;
            clock.advance(hour / 3);
        }
        EXPECT_EQ(recorder->clockJumps, 2 + i);
    }
    for (int i = 0; i < 6; ++i) {
        deleteOld();
        clock.advance(hour);
    }
    EXPECT_EQ(segmentsOf(recorder->disks).size(), 0);
    EXPECT_FALSE(std::filesystem::exists(folder_ / "a/record/gate_1_10.0.0.5_3"));
}

/// Until a time server is asked. What was recorded before that stays for the day, though its date is old.
TEST_F(RecordStorageTest, DeletesByAgeAlsoWhereTheClockBeginsInThePastAtEachStart) {
    constexpr std::int64_t hour = quenor::MicrosecondsPerHour, minute = hour / 60;
    for (const bool hasBegunThere : {false, true}) {  // also when the disk was new
        quenor::ClockShift clock;
        SourcePolicy keeps{Gate, 0, false, 2};
        const std::string name = hasBegunThere ? "b" : "a";
        clock.setWall(hasBegunThere ? minute : Noon * quenor::Second);
        const auto recorder = start(20, keeps, {name});
        DirectorySettings settings = recorder->directories.directories()[0]->settings();
        recorder->directories.stop();  // no thread but this one sees the hours pass
        const auto record = [&](IndexedDirectory& directory) {
            recorder->camera.setTime(quenor::Clock::localWall() / quenor::Second);
            const TestCamera::Second second = recorder->camera.next();
            RecordPlace place;
            EXPECT_EQ(directory.createFile({Gate, second.stretch.time}, place), 0);
            RecordWriter writer(place);
            EXPECT_EQ(writer.open(), 0);
            EXPECT_EQ(writer.write(second.bytes(), second.stretch), 0);
            return place.path();
        };
        std::vector<std::string> files;
        for (int day = 0; day < 7; ++day) {
            IndexedDirectory directory(settings, recorder->disks[0]);
            directory.follow({keeps});
            if (day > 0 || hasBegunThere) clock.setWall(minute);
            directory.turn(nullptr);
            const std::string early = record(directory);
            clock.setWall(Noon * quenor::Second + day * quenor::MicrosecondsPerDay);
            files.push_back(record(directory));
            for (int i = 0; i < 10; ++i) {
                clock.advance(hour);
                directory.turn(nullptr);
                directory.deleteOutdated(quenor::Clock::localWall() / quenor::Second);
                EXPECT_TRUE(std::filesystem::exists(early)) << "on day " << day;
            }
        }
        EXPECT_FALSE(std::filesystem::exists(files[2]));
        EXPECT_TRUE(std::filesystem::exists(files[5]));
    }
}

TEST_F(RecordStorageTest, DeletesNothingMoreThatIsToBeKeptByNow) {
    SourcePolicy keeps{Gate, 0, false, 2};
    const auto recorder = start(5, keeps, {"a"});
    ASSERT_EQ(recorder->record(30), 0);
    recorder->storage.close();
    const auto directory = recorder->directories.directories()[0];
    recorder->directories.stop();
    recorder->busyDisks[0]->onMoving(".ts", [&] {
        keeps.keepDays = 30;
        directory->follow({keeps});
    });
    directory->deleteOutdated(Noon + 5 * 86'400);
    EXPECT_TRUE(recorder->busyDisks[0]->awaitOther());
    const auto left = segmentsOf(recorder->disks);
    ASSERT_EQ(left.size(), 1);
    EXPECT_EQ(left[0].end, Noon + 30);
}

TEST_F(RecordStorageTest, DeletesAWholeDay) {
    const auto recorder = start(8, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(50), 0);
    recorder->storage.close();
    ASSERT_EQ(setRecordsLocked(recorder->disks, Gate, {Noon, Noon}, true), 0);
    const auto directory = std::dynamic_pointer_cast<IndexedDirectory>(recorder->directories.directories()[0]);
    recorder->directories.stop();
    SourcePolicy keeps{Gate};
    keeps.isCycle = false;
    directory->follow({keeps});
    EXPECT_EQ(directory->deleteDay("2024-01-01", Noon + 100, 0), 0);
    directory->follow({{Gate}});
    EXPECT_EQ(directory->deleteDay("2024-01-01", Noon + 100, 1), 1);
    EXPECT_EQ(directory->deleteDay("2024-01-01", Noon + 25, 0), 1);
    EXPECT_GT(directory->deleteDay("2024-01-01", Noon + 100, 0), 1);
    EXPECT_EQ(segmentsOf(recorder->disks).back().end, Noon + 10);  // the first file is locked
}

/// As a backup leaves it that was brought home to a disk that recorded nothing itself.
TEST_F(RecordStorageTest, DeletesADayThatHoldsOnlyCopies) {
    auto recorder = start(8, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(50), 0);
    recorder = nullptr;
    const RecordDay day{folder_ / "a", "gate_1_10.0.0.5_3", "2024-01-01"};
    std::filesystem::rename(day.index(), day.index(IndexKind::Backup));
    recorder = start(8, {Gate}, {"a"});
    const auto directory = std::dynamic_pointer_cast<IndexedDirectory>(recorder->directories.directories()[0]);
    recorder->directories.stop();
    ASSERT_EQ(setRecordsLocked(recorder->disks, Gate, {Noon, Noon}, true), 0);
    EXPECT_GT(directory->deleteDay("2024-01-01", Noon + 100, 0), 1);
    EXPECT_EQ(segmentsOf(recorder->disks).back().end, Noon + 10);  // the first file is locked
    ASSERT_EQ(setRecordsLocked(recorder->disks, Gate, {Noon, Noon}, false), 0);
    EXPECT_EQ(directory->deleteDay("2024-01-01", Noon + 100, 0), 1);
    EXPECT_FALSE(std::filesystem::exists(day.folder()));
}

TEST_F(RecordStorageTest, ClearsADeviceAndUsesItsRoomAgain) {
    const auto recorder = start(5, {Gate}, {"a"});
    ASSERT_EQ(recorder->record(30), 0);
    EXPECT_EQ(clearDevice(recorder->disks, "gate_1"), Result::RecordIoError);  // it is being recorded
    recorder->storage.close();
    EXPECT_EQ(clearDevice(recorder->disks, "../a"), Result::InvalidDevice);
    ASSERT_EQ(clearDevice(recorder->disks, "gate_1"), 0);
    EXPECT_TRUE(segmentsOf(recorder->disks).empty());
    const auto directory = recorder->directories.directories()[0];
    const std::int64_t before = directory->freeSpace();
    const quenor::ClockShift clock;
    quenor::ClockShift().advance(3'700'000'000);
    directory->turn(nullptr);
    EXPECT_GE(directory->freeSpace(), before + 2 * TestRecorder::FileSize);
    EXPECT_FALSE(std::filesystem::exists(folder_ / "a/record/gate_1_10.0.0.5_3_move"));
}

TEST_F(RecordStorageTest, KnowsItsNewestDayWhenItIsStartedAnew) {
    ASSERT_EQ(start(5, {Gate}, {"a"})->record(3), 0);
    EXPECT_EQ(start(5, {Gate}, {"a"})->directories.newestDay(), parseDayName(dayName(Noon)));
}
