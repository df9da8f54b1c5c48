#include "vexcore/Results.h"
#include "vexcore/recording/RecordBackup.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <fstream>
#include <map>
#include <utility>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/Await.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/StorageParams.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/recording/BackupServiceListener.h"

using namespace vexcore;
using testing::ElementsAre;

namespace {

const RecordSource Gate{"gate_1", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;                 // 2024-01-01 12:00:00
constexpr std::int64_t OneSecond = 1, SomeSeconds = 30'000;  // as bytes that are copied at once

/// One ordinary disk and one for backups, onto which the camera is recorded.
class RecordBackupTest : public testing::Test {
protected:
    RecordBackupTest() {
        start();
        // Whose copies have other numbers than what they are copied from.
        RecordPlace unused;
        const auto ordinary = recorder_->directories.directories()[0];
        EXPECT_EQ(ordinary->createFile({{"door", "10.0.0.6", 1}, Noon}, unused), 0);
        ordinary->takeBack(unused);
        recorder_->camera.setTime(Noon);
        recorder_->storage.close();
        EXPECT_EQ(recorder_->storage.open(Gate, true), 0);
        EXPECT_EQ(recorder_->record(35), 0);
        recorder_->storage.close();
    }
    void start() {
        std::vector<std::string> roots;
        for (const char* name : {"ordinary", "backup"}) {
            std::filesystem::create_directories(roots.emplace_back(folder_ / name));
        }
        recorder_ = std::make_unique<TestRecorder>(roots, 20, SourcePolicy{Gate});
        const auto backup = recorder_->directories.directories()[1];
        DirectorySettings settings = backup->settings();
        settings.attribute = 4;
        backup->change(settings);
    }
    void TearDown() override {
        for (const char* name : {"ordinary", "backup"}) {
            if (std::filesystem::exists(folder_ / name + "/record")) {
                EXPECT_EQ(runRecords("check", folder_ / name), "\n");
            }
        }
    }
    bool hasRecords(int disk) const {
        std::vector<RecordDay> days;
        forEachDay(*recorder_->disks[disk], {}, "", "", [&](const RecordDay& day) {
            const auto entries = DayIndex::of(recorder_->disks[disk], day)->read();
            if (entries != nullptr && !entries->empty()) days.push_back(day);
            return true;
        });
        return !days.empty();
    }

    /// How a disk is now.
    void keep(const std::string& name) const {
        std::filesystem::copy(folder_ / name, folder_ / name + ".then", std::filesystem::copy_options::recursive);
    }
    /// Starts the recorder with the disks as they were then. All has to come home.
    void goOnAsThen() {
        const std::string recorded = recorder_->recorded;
        recorder_.reset();
        for (const std::string name : {"ordinary", "backup"}) {
            std::filesystem::remove_all(folder_ / name);
            std::filesystem::rename(folder_ / name + ".then", folder_ / name);
        }
        start();
        RecordBackup backup(recorder_->directories, Gate, SomeSeconds);
        copyAll(backup, [] { return true; });
        EXPECT_FALSE(hasRecords(1));
        EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorded);
    }

    /// Applications search backup disks first.
    Disks asSearched() const { return {recorder_->disks[1], recorder_->disks[0]}; }
    /// As its thread does, which tries again when something has changed meanwhile.
    static void copyAll(RecordBackup& backup, const std::function<bool()>& goesOn) {
        int result = 0;
        for (int i = 0; i < 100 && result != Result::RecordNoData; ++i) result = backup.copyNext(goesOn);
        EXPECT_EQ(result, Result::RecordNoData);
    }

    const TempFolder folder_;
    std::unique_ptr<TestRecorder> recorder_;
};

}  // namespace

TEST_F(RecordBackupTest, BringsAllHomeAlsoAfterAnInterruption) {
    EXPECT_TRUE(hasRecords(1));
    ASSERT_EQ(setRecordsLocked({recorder_->disks[1]}, Gate, {Noon + 3, Noon + 4}, true), 0);
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    int pieces = 0;
    EXPECT_EQ(backup.copyNext([&] { return ++pieces < 5; }), Result::RecordNotReady);
    EXPECT_TRUE(play(asSearched(), Gate, {Noon}) == recorder_->recorded) << "each picture once";

    int result = 0, files = 0;
    while (result == 0) result = backup.copyNext([&] { return ++pieces > 0; }), ++files;
    EXPECT_EQ(result, Result::RecordNoData);
    EXPECT_GT(files, 3);
    EXPECT_EQ(pieces, 35) << "each second once";
    EXPECT_FALSE(hasRecords(1));
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorder_->recorded);

    std::vector<bool> locked;
    const RecordDay day{recorder_->disks[0]->root(), sourceFolderName(Gate), dayName(Noon)};
    const auto copies = DayIndex::of(recorder_->disks[0], day, IndexKind::Backup)->read();
    ASSERT_TRUE(copies);
    for (const IndexItem& item : copies->at(0).items) locked.push_back(item.isLocked);
    EXPECT_THAT(locked, ElementsAre(false, false, false, true, true)) << "evidence stays evidence";
    EXPECT_EQ(recorder_->disks[0]->presenceOf(day.lockMark()), Disk::Presence::Yes);
}

/// A disk that was just pulled out knows of nothing, before anybody has noticed.
TEST_F(RecordBackupTest, GoesOnInNoFileThatIsOlderThanWhatAMissingDiskHas) {
    const std::string records = folder_ / "ordinary/record", away = folder_ / "away";
    ASSERT_EQ(recorder_->storage.open(Gate, false), 0);
    ASSERT_EQ(recorder_->record(5), 0);
    recorder_->storage.close();
    std::filesystem::rename(records, away);
    ASSERT_EQ(recorder_->storage.open(Gate, true), 0);
    ASSERT_EQ(recorder_->record(5), 0);
    recorder_->storage.close();
    std::filesystem::remove_all(records);
    std::filesystem::rename(away, records);
    EXPECT_TRUE(play(asSearched(), Gate, {Noon}) == recorder_->recorded);
}

/// Otherwise newer ones would go before it for a while.
TEST_F(RecordBackupTest, MakesRoomByWhatHasJustComeHome) {
    ASSERT_EQ(recorder_->storage.open(Gate, false), 0);
    recorder_->camera.setTime(Noon + 1000);
    ASSERT_EQ(recorder_->record(5), 0);
    recorder_->storage.close();
    const auto home = recorder_->directories.directories()[0];
    ASSERT_EQ(home->earliest()->beginTime, Noon + 1000);
    RecordBackup backup(recorder_->directories, Gate);
    ASSERT_EQ(backup.copyNext([] { return true; }), 0);
    EXPECT_EQ(home->earliest()->beginTime, Noon);
}

TEST_F(RecordBackupTest, IsPlayedAsAWholeMeanwhile) {
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    RecordPlayback playback;
    ASSERT_EQ(playback.open(asSearched(), Gate, {Noon}), 0);
    std::string played;
    std::vector<char> piece(20'000);
    for (int count, turn = 0; (count = playback.read(piece.data(), static_cast<int>(piece.size()))) > 0; ++turn) {
        played.append(piece.data(), count);
        // Now and then it breaks off.
        int pieces = 0;
        while (backup.copyNext([&] { return ++pieces % 13 != turn; }) == 0) continue;
    }
    EXPECT_TRUE(played == recorder_->recorded);
}

/// For some attempts, after how many seconds each of their copies ended. The index of the first copies gets written
/// when the next attempt has long begun, as on a slow disk.
using Attempts = std::vector<std::vector<int>>;
class RepeatedBackupTest : public RecordBackupTest, public testing::WithParamInterface<Attempts> {};

TEST_P(RepeatedBackupTest, IsPlayedOnceAndInItsOrder) {
    const std::string index =
        RecordDay{recorder_->disks[0]->root(), sourceFolderName(Gate), dayName(Noon)}.index(IndexKind::Backup);
    std::string entries;
    for (const std::vector<int>& copies : GetParam()) {
        RecordBackup backup(recorder_->directories, Gate, OneSecond);
        for (const int last : copies) {
            int pieces = 0;
            EXPECT_EQ(backup.copyNext([&] { return ++pieces < last; }), Result::RecordNotReady);
        }
        std::ifstream file(index, std::ios::binary);
        const std::vector<std::uint8_t> bytes{std::istreambuf_iterator<char>(file), {}};
        entries.append(bytes.begin(), bytes.begin() + endOfIndex(bytes));
        std::filesystem::remove(index);
    }
    std::ofstream(index, std::ios::binary) << entries;

    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    copyAll(backup, [] { return true; });
    EXPECT_FALSE(hasRecords(1));
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorder_->recorded);
}

INSTANTIATE_TEST_SUITE_P(Attempts, RepeatedBackupTest,
                         testing::Values(Attempts{{1, 3}, {1, 3}}, Attempts{{1, 3}, {1}}, Attempts{{1, 3}, {2}},
                                         Attempts{{2, 3}, {1}}, Attempts{{3}, {1, 3}}));

TEST_F(RecordBackupTest, GoesOnWithinASecondInWhichTwoPartsBegin) {
    recorder_->camera.setTime(Noon + 100);
    ASSERT_EQ(recorder_->storage.open(Gate, true), 0);
    // Each fourth second has the end of one group and the begin of the next one.
    for (int i = 0; i < 12; ++i) {
        const TestCamera::Second second = recorder_->camera.next(i % 4 == 0);
        RecordBlock block = second.block();
        block.time -= i / 4 * quenor::Second;
        block.continues = i > 0;
        ASSERT_EQ(recorder_->storage.write(block), 0);
        recorder_->recorded += second.packets;
    }
    recorder_->storage.close();
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    int pieces = 0;
    copyAll(backup, [&] { return ++pieces <= 35; });  // from then on it is interrupted again and again
    EXPECT_FALSE(hasRecords(1));
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorder_->recorded);
}

TEST_F(RecordBackupTest, KnowsCopiesWhoseIndexHasOtherParts) {
    int pieces = 0;
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    EXPECT_EQ(backup.copyNext([&] { return ++pieces < 5; }), Result::RecordNotReady);
    const RecordDay day{recorder_->disks[0]->root(), sourceFolderName(Gate), dayName(Noon)};
    const auto index = DayIndex::of(recorder_->disks[0], day, IndexKind::Backup);
    const IndexEntry copy = index->read()->at(0);
    ASSERT_EQ(copy.items.size(), 5);
    ASSERT_TRUE(index->erase(copy.head.fileName));
    {
        IndexWriter writer(index);
        ASSERT_TRUE(writer.begin(copy.head));
        ASSERT_TRUE(writer.add({Noon, 2, copy.items[2].offset, true, true, false, {}}));
        ASSERT_TRUE(writer.add({Noon + 2, 3, copy.dataSize() - copy.items[2].offset, true, true, false, {}}));
        ASSERT_TRUE(writer.finishItem());  // and no checksum, as after a crash
    }
    copyAll(backup, [&] { return ++pieces > 0; });
    EXPECT_EQ(pieces, 35) << "each second once";
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorder_->recorded);
}

/// Only a key picture begins another day, and copies may begin with any.
TEST_F(RecordBackupTest, KnowsWhatHasArrivedOfAFileThatEndsAfterMidnight) {
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    copyAll(backup, [] { return true; });
    EXPECT_EQ(recorder_->storage.open(Gate, true), 0);
    recorder_->camera.setTime(Noon + 12 * 3600 - 3);
    for (int i = 0; i < 8; ++i) {
        const TestCamera::Second second = recorder_->camera.next(i == 0);
        RecordBlock block = second.block();
        block.stream = {640, 480, 1};
        block.continues = i > 0;
        ASSERT_EQ(recorder_->storage.write(block), 0);
    }
    recorder_->storage.close();
    const std::string recorded = play(asSearched(), Gate, {Noon});
    int pieces = 0, result = 0;
    while (result != Result::RecordNoData && pieces < 10) result = backup.copyNext([&] { return ++pieces < 0; });
    EXPECT_EQ(pieces, 3) << "each part once";
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorded);
}

/// Whether the power is cut, or only the program killed, and after how many seconds of the recording.
class CrashTest : public RecordBackupTest, public testing::WithParamInterface<std::tuple<bool, int>> {};

TEST_P(CrashTest, LosesAndDoublesNothing) {
    const auto [isPowerCut, last] = GetParam();
    int seconds = 0;
    recorder_->busyDisks[0]->onWritten([&, isPowerCut = isPowerCut, last = last] {
        if (++seconds != last) return;
        keep("backup");
        isPowerCut ? recorder_->busyDisks[0]->copyAfterPowerCut(folder_ / "ordinary.then") : keep("ordinary");
    });
    RecordBackup interrupted(recorder_->directories, Gate, SomeSeconds);
    while (seconds < last) ASSERT_EQ(interrupted.copyNext([] { return true; }), 0);

    goOnAsThen();
}

INSTANTIATE_TEST_SUITE_P(Moments, CrashTest, testing::Combine(testing::Bool(), testing::Values(1, 3, 7, 11, 20)));

TEST_F(RecordBackupTest, LosesAndDoublesNothingWhenItIsKilledAsAnOriginalGoes) {
    recorder_->busyDisks[1]->onMoving(".ts", [&] {
        keep("ordinary");
        keep("backup");
    });
    RecordBackup interrupted(recorder_->directories, Gate);
    ASSERT_EQ(interrupted.copyNext([] { return true; }), 0);
    goOnAsThen();
}

TEST_F(RecordBackupTest, GetsEachPieceSafeBeforeItGoesOn) {
    int rests = 0;
    const auto disk = recorder_->busyDisks[0];
    RecordBackup backup(recorder_->directories, Gate, SomeSeconds);
    copyAll(backup, [&] {
        EXPECT_EQ(disk->unsafeBytes(), 0);
        return ++rests > 0;
    });
    EXPECT_GE(rests, 35 / 4) << "so that the disk shows how long it takes";
    EXPECT_LT(rests, 20);
}

TEST_F(RecordBackupTest, KeepsWhatADiskHasLost) {
    StorageParams::instance().fileUsePercent = 50;  // so that copies take more files than their originals
    int pieces = 0;
    RecordBackup backup(recorder_->directories, Gate, SomeSeconds);
    copyAll(backup, [&] {
        if (++pieces % 2 == 1) recorder_->busyDisks[0]->failNextSync();
        return true;
    });
    StorageParams::instance().fileUsePercent = 100;
    EXPECT_FALSE(hasRecords(1));
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorder_->recorded);
}

TEST(BackupServiceManagerTest, LeavesDisksToLiveCamerasTheMoreTheSlowerTheyAre) {
    using quenor::Second;
    const auto share = [](std::int64_t work) {
        return static_cast<double>(work) / static_cast<double>(work + BackupServiceManager::restAfter(work));
    };
    EXPECT_GE(share(Second / 20), 0.5) << "idle";
    EXPECT_LE(share(Second / 2), 0.21);
    EXPECT_GE(share(2 * Second), 0.15) << "an hour of all cameras comes home within a day";
    EXPECT_LE(BackupServiceManager::restAfter(10 * 3600 * Second), 60 * Second) << "it hung, and is back";
}

TEST_F(RecordBackupTest, DeletesOnlyWhatItHasCopied) {
    // The clock goes back twice: a short file lies in the time of a long one, once after it and once before it.
    for (const auto& [begin, seconds] : {std::pair{100, 8}, {103, 3}, {203, 3}, {200, 8}}) {
        recorder_->camera.setTime(Noon + begin);
        ASSERT_EQ(recorder_->storage.open(Gate, true), 0);
        ASSERT_EQ(recorder_->record(seconds), 0);
        recorder_->storage.close();
    }
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    int pieces = 0;
    // One copy begins in the second in which another recording did, with as many bytes.
    copyAll(backup, [&] { return ++pieces != 35 + 1; });
    EXPECT_EQ(pieces, 35 + 22);
    EXPECT_FALSE(hasRecords(1));
    const RecordDay day{recorder_->disks[0]->root(), sourceFolderName(Gate), dayName(Noon)};
    std::size_t arrived = 0;
    const auto copies = DayIndex::of(recorder_->disks[0], day, IndexKind::Backup)->read();
    for (const IndexEntry& copy : *copies) arrived += copy.dataSize();
    EXPECT_EQ(arrived, recorder_->recorded.size());
    EXPECT_EQ(play({recorder_->disks[0]}, Gate, {Noon}).size(), arrived);
}

TEST_F(RecordBackupTest, BringsTheLastSecondHomeOfWhatJustEnds) {
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    copyAll(backup, [] { return true; });
    ASSERT_EQ(recorder_->storage.open(Gate, true), 0);
    ASSERT_EQ(recorder_->record(5), 0);
    // When its index was just read.
    recorder_->busyDisks[1]->onLookingFor(".bakindex", [&] { recorder_->storage.close(); });
    copyAll(backup, [] { return true; });
    EXPECT_TRUE(recorder_->busyDisks[1]->awaitOther());
    EXPECT_FALSE(hasRecords(1));
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorder_->recorded);
}

/// To bring a file home takes minutes.
TEST_F(RecordBackupTest, KeepsWhatIsLockedOnTheWay) {
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    int pieces = 0;
    const auto lock = [&](int second, bool isLocked = true) {
        EXPECT_EQ(setRecordsLocked(asSearched(), Gate, {Noon + second, Noon + second}, isLocked), 0);
    };
    lock(18);
    copyAll(backup, [&] {
        if (++pieces == 3) lock(6);
        if (pieces == 14) lock(13);
        if (pieces == 15) lock(18, false);
        return true;
    });
    EXPECT_EQ(pieces, 35);
    EXPECT_FALSE(hasRecords(1));
    const RecordDay day{recorder_->disks[0]->root(), sourceFolderName(Gate), dayName(Noon)};
    std::vector<std::int64_t> locked;
    const auto copies = DayIndex::of(recorder_->disks[0], day, IndexKind::Backup)->read();
    for (const IndexEntry& copy : *copies) {
        for (const IndexItem& item : copy.items) {
            if (item.isLocked) locked.push_back(copy.head.beginTime + item.time - Noon);
        }
    }
    EXPECT_THAT(locked, ElementsAre(6, 13));
}

/// One file goes on in another one there, in the midst of what builds on one key picture.
TEST_F(RecordBackupTest, KeepsTheKeyPictureOfWhatIsLocked) {
    recorder_->camera.setTime(Noon + 100);
    ASSERT_EQ(recorder_->storage.open(Gate, true), 0);
    for (int i = 0; i < 6; ++i) {
        const TestCamera::Second second = recorder_->camera.next(i == 0);
        ASSERT_EQ(recorder_->storage.write(second.block()), 0);  // of another size, so in a file of its own
    }
    recorder_->storage.close();
    const TimeSpan evidence{Noon + 104, Noon + 104};
    ASSERT_EQ(setRecordsLocked({recorder_->disks[1]}, Gate, evidence, true), 0);
    int pieces = 0;
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    copyAll(backup, [&] { return ++pieces != 35 + 1; });
    const auto home = recorder_->disks[0];
    const auto index = DayIndex::of(home, {home->root(), sourceFolderName(Gate), dayName(Noon)}, IndexKind::Backup);
    const auto countLocked = [&] {
        const auto copies = index->read();
        return std::count_if(copies->begin(), copies->end(), [](const IndexEntry& copy) { return copy.isLocked(); });
    };
    EXPECT_EQ(index->read()->back().head.beginTime, Noon + 103);
    EXPECT_EQ(countLocked(), 2);
    ASSERT_EQ(setRecordsLocked({home}, Gate, evidence, false), 0);
    EXPECT_EQ(countLocked(), 0);
}

TEST_F(RecordBackupTest, PassesOverAFileWhoseCopiesCannotBeLocked) {
    ASSERT_EQ(setRecordsLocked({recorder_->disks[1]}, Gate, {Noon + 3, Noon + 4}, true), 0);
    int pieces = 0;
    EXPECT_EQ(RecordBackup(recorder_->directories, Gate, OneSecond).copyNext([&] { return ++pieces < 5; }),
              Result::RecordNotReady);
    const RecordDay day{recorder_->disks[0]->root(), sourceFolderName(Gate), dayName(Noon)};
    const std::string unreadable = day.index(IndexKind::Repaired);
    std::filesystem::create_directory(unreadable);
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    copyAll(backup, [] { return true; });
    const auto left = DayIndex::of(recorder_->disks[1], {recorder_->disks[1]->root(), day.source, day.day})->read();
    EXPECT_TRUE(left && left->size() == 1) << "all others are home";
    std::filesystem::remove(unreadable);
    EXPECT_EQ(RecordBackup(recorder_->directories, Gate, OneSecond).copyNext([] { return true; }), 0);
    EXPECT_FALSE(hasRecords(1));
}

TEST_F(RecordBackupTest, PassesOverAFileThatHasVanished) {
    const RecordDay day{recorder_->disks[1]->root(), sourceFolderName(Gate), dayName(Noon)};
    const auto entries = DayIndex::of(recorder_->disks[1], day)->read();
    ASSERT_TRUE(entries && entries->size() > 2);
    const std::string vanished = day.file(entries->front().head.fileName);
    std::filesystem::rename(vanished, folder_ / "elsewhere");
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    int result = 0;
    std::size_t files = 0;
    while (result == 0) result = backup.copyNext([] { return true; }), ++files;
    EXPECT_EQ(result, Result::RecordNoData);
    EXPECT_EQ(files, entries->size()) << "all others, and the answer that there are no more";
    std::filesystem::rename(folder_ / "elsewhere", vanished);
    EXPECT_EQ(backup.copyNext([] { return true; }), 0);
    EXPECT_FALSE(hasRecords(1));
}

TEST_F(RecordBackupTest, PassesOverFilesThatCannotBeRead) {
    const RecordDay day{recorder_->disks[1]->root(), sourceFolderName(Gate), dayName(Noon)};
    const auto entries = DayIndex::of(recorder_->disks[1], day)->read();
    ASSERT_TRUE(entries && entries->size() > 2);
    const std::string damaged = day.file(entries->at(0).head.fileName), closed = day.file(entries->at(1).head.fileName);
    std::filesystem::copy(damaged, folder_ / "whole");
    std::filesystem::resize_file(damaged, 50'000);
    std::filesystem::rename(closed, folder_ / "closed");
    ASSERT_EQ(mkfifo(closed.c_str(), 0644), 0);  // which isn't opened
    RecordBackup backup(recorder_->directories, Gate, OneSecond);
    std::map<int, int> results;
    for (int result = 0, i = 0; result != Result::RecordNoData && i < 20; ++i) {
        result = backup.copyNext([] { return true; });
        ++results[result];
    }
    EXPECT_EQ(results[Result::RecordIoError], 3);
    EXPECT_EQ(results[Result::RecordOpenFailed], 3);
    const auto left = DayIndex::of(recorder_->disks[1], day)->read();
    EXPECT_TRUE(left && left->size() == 2) << "all others are home";
    std::filesystem::rename(folder_ / "whole", damaged);
    std::filesystem::remove(closed);
    std::filesystem::rename(folder_ / "closed", closed);
    RecordBackup again(recorder_->directories, Gate, OneSecond);
    copyAll(again, [] { return true; });
    EXPECT_EQ(play({recorder_->disks[0]}, Gate, {Noon}).size(), recorder_->recorded.size());
}

TEST_F(RecordBackupTest, AsksAgainForWhatCannotBeReadNow) {
    const std::string index = RecordDay{recorder_->disks[1]->root(), sourceFolderName(Gate), dayName(Noon)}.index();
    std::filesystem::rename(index, folder_ / "index");
    ASSERT_EQ(mkfifo(index.c_str(), 0644), 0);
    RecordBackup backup(recorder_->directories, Gate);
    EXPECT_EQ(backup.copyNext([] { return true; }), Result::RecordIndexOpenFailed);
    std::filesystem::remove(index);
    std::filesystem::rename(folder_ / "index", index);
    copyAll(backup, [] { return true; });
    EXPECT_FALSE(hasRecords(1));
}

TEST_F(RecordBackupTest, IsStartedAndStoppedForEachCamera) {
    BackupServiceManager services(recorder_->directories);
    EXPECT_EQ(services.stopBackup(Gate), -1);
    EXPECT_EQ(services.startBackup(Gate), 0);
    EXPECT_EQ(services.startBackup(Gate), 0);
    EXPECT_EQ(services.stopBackup(Gate), 0);
    EXPECT_EQ(services.stopBackup(Gate), -1);
    EXPECT_EQ(services.startBackup(Gate), 0);
    services.stop();
    EXPECT_TRUE(play(asSearched(), Gate, {Noon}).size() >= recorder_->recorded.size());
}

/// The next attempt comes after twenty times as long as the first one took, which a slower test wouldn't wait for.
TEST_F(RecordBackupTest, BringsAllHomeThoughMemoryRunsOutForAMomentNotUnderTsan) {
    std::atomic<bool> isFirst{true};
    recorder_->busyDisks[0]->onWritten([&] {
        if (isFirst.exchange(false)) throw std::bad_alloc();
    });
    BackupServiceManager services(recorder_->directories);
    EXPECT_EQ(services.startBackup(Gate), 0);
    await("all recordings to be home", [&] { return !hasRecords(1); });
    services.stop();
    EXPECT_FALSE(isFirst);
    EXPECT_TRUE(play({recorder_->disks[0]}, Gate, {Noon}) == recorder_->recorded);
}

TEST_F(RecordBackupTest, BringsMoreCamerasHomeThanItHasThreads) {
    std::vector<RecordSource> cameras;
    for (int i = 0; i < 7; ++i) {
        cameras.push_back({"door", "10.0.0.6", i + 1});
        recorder_->directories.setPolicy({cameras.back()});
        ASSERT_EQ(recorder_->storage.open(cameras.back(), true), 0);
        ASSERT_EQ(recorder_->record(2), 0);
        recorder_->storage.close();
    }
    cameras.push_back(Gate);
    BackupServiceManager services(recorder_->directories);
    for (const RecordSource& camera : cameras) EXPECT_EQ(services.startBackup(camera), 0);
    EXPECT_TRUE(comesTrue([&] { return !hasRecords(1); }));
}

namespace {

/// The same disks with somebody who decides which of them the camera is recorded onto.
class BackupServiceListenerTest : public RecordBackupTest, public StorageListener {
protected:
    BackupServiceListenerTest() { recorder_->directories.setListener(this); }
    ~BackupServiceListenerTest() override { recorder_->directories.setListener(nullptr); }
    void onDiskAlarm(const DiskAlarm&) override {}
    void onNoRoom(const RecordSource& source) override { listener_.onNoRoom(source); }

    RecordDirectory& disk(int number) const { return *recorder_->directories.directories()[std::size_t(number)]; }
    void TearDown() override {
        services_.stop();
        lookAtDisks();  // one that failed while something was copied there has to bring that in order
        RecordBackupTest::TearDown();
    }
    void lookAtDisks() {
        for (const int number : {0, 1}) disk(number).turn(nullptr);
    }
    /// Some time goes by, and the disks' own threads have looked at them.
    void pass(std::int64_t seconds) {
        services_.stop();  // whoever copies in this moment would seem to have waited for a disk all that time
        clock_.advance(seconds * quenor::Second);
        lookAtDisks();
        listener_.turn(quenor::Clock::steady());
    }
    void tellLatePictures() {
        AlarmInfoEx late;
        late.setMajorType(RecorderAlarm::OfCamera);
        late.setMinorType(RecorderAlarm::PicturesLost);
        late.setDeviceId("gate_1");
        late.setSourceId("3");
        listener_.onAlarm(late);
    }
    /// It takes seconds for each write, for ten minutes.
    void makeSlow(int number) {
        disk(number).countWritten(0, 100 * quenor::Second);
        pass(601);
    }

    quenor::ClockShift clock_;
    int changes_ = 0;
    bool isAway_ = false;  // recorded onto the backup disk
    BackupServiceManager services_{recorder_->directories};
    BackupServiceListener listener_{recorder_->directories,
                                    services_,
                                    {[](const RecordSource&) { return true; },
                                     [this](const RecordSource&, bool on) {
                                         if (std::exchange(isAway_, on) != on) ++changes_;
                                     }}};
};

}  // namespace

TEST_F(BackupServiceListenerTest, RecordsOntoTheBackupDiskWhileNoOtherWorks) {
    pass(0);
    EXPECT_FALSE(isAway_);
    {
        const quenor::DiskFault fault(folder_ / "ordinary", quenor::DiskFault::Gone);
        pass(1);
        EXPECT_TRUE(isAway_);
    }
    pass(100);
    EXPECT_TRUE(isAway_) << "two minutes at least";
    pass(22);
    EXPECT_FALSE(isAway_);
    EXPECT_EQ(services_.stopBackup(Gate), 0) << "what the backup disk holds comes home";

    {
        const quenor::DiskFault fault(folder_ / "ordinary", quenor::DiskFault::Gone);
        pass(1);
        const quenor::DiskFault both(folder_ / "backup", quenor::DiskFault::Gone);
        pass(1);
        EXPECT_TRUE(isAway_);
    }
    DirectorySettings settings = disk(1).settings();
    settings.diskName = "another account";
    disk(1).change(settings);
    pass(200);
    EXPECT_FALSE(isAway_);
    const quenor::DiskFault fault(folder_ / "ordinary", quenor::DiskFault::Gone);
    pass(1);
    EXPECT_TRUE(isAway_) << "it is the same disk";
}

TEST_F(BackupServiceListenerTest, LeavesSlowDisksAndComesBack) {
    tellLatePictures();
    pass(0);
    EXPECT_TRUE(isAway_);
    pass(130);
    EXPECT_FALSE(isAway_);
    tellLatePictures();
    pass(2);
    EXPECT_FALSE(isAway_) << "still from the backup disk";
    for (int i = 0; i < 100; ++i) {
        tellLatePictures();
        pass(1);
    }
    EXPECT_EQ(changes_, 3) << "the backup disk takes no pictures either";
    pass(130);

    makeSlow(0);
    EXPECT_TRUE(isAway_);
    pass(300);
    EXPECT_TRUE(isAway_);
    pass(301);
    EXPECT_FALSE(isAway_) << "nobody has written there since, so nobody knows that it is slow";

    makeSlow(1);
    const quenor::DiskFault fault(folder_ / "ordinary", quenor::DiskFault::Gone);
    pass(1);
    EXPECT_TRUE(isAway_) << "a slow disk is better than none";
}

TEST_F(BackupServiceListenerTest, LeavesAFullDiskUntilThereIsRoom) {
    recorder_->directories.setPolicy({Gate, 0, false, 7});
    recorder_->storage.close();
    ASSERT_EQ(recorder_->storage.open(Gate, false), 0);
    EXPECT_EQ(recorder_->record(1000), Result::RecordNoRoom);
    pass(0);
    EXPECT_TRUE(isAway_);
    recorder_->storage.close();
    ASSERT_EQ(recorder_->storage.open(Gate, true), 0);
    EXPECT_EQ(recorder_->record(10), 0);
    pass(500);
    EXPECT_TRUE(isAway_);
    ASSERT_EQ(deleteRecords({recorder_->disks[0]}, Gate, {Noon, Noon + 2000}), 0);
    pass(2);
    EXPECT_FALSE(isAway_);
    EXPECT_EQ(changes_, 2);
}

TEST_F(BackupServiceListenerTest, SeldomTriesADiskOnWhichAllHasToStay) {
    recorder_->isLocked = true;
    recorder_->storage.close();
    ASSERT_EQ(recorder_->storage.open(Gate, false), 0);
    EXPECT_EQ(recorder_->record(1000), Result::RecordNoRoom);
    for (int minute = 0; minute < 240; ++minute) {
        pass(60);
        if (!isAway_) listener_.onNoRoom(Gate);  // again, as soon as it is home
    }
    EXPECT_LT(changes_, 20);
    EXPECT_GE(changes_, 5);
}
