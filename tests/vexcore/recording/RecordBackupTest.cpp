#include "vexcore/Results.h"
#include "vexcore/recording/RecordBackup.h"

#include <gmock/gmock.h>

#include <utility>

#include "platform/TimeUnits.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/recording/BackupServiceListener.h"

using namespace vexcore;
using testing::ElementsAre;

namespace {

const RecordSource Gate{"gate_1", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

/// One ordinary disk and one for backups, onto which the camera is recorded.
class RecordBackupTest : public testing::Test {
protected:
    RecordBackupTest() {
        std::vector<std::string> roots;
        for (const char* name : {"ordinary", "backup"}) {
            std::filesystem::create_directories(roots.emplace_back(folder_ / name));
        }
        recorder_ = std::make_unique<TestRecorder>(roots, 20, SourcePolicy{Gate});
        const auto backup = recorder_->directories.directories()[1];
        DirectorySettings settings = backup->settings();
        settings.attribute = 4;
        backup->change(settings);
        recorder_->camera.setTime(Noon);
        recorder_->storage.close();
        EXPECT_EQ(recorder_->storage.open(Gate, true), 0);
        EXPECT_EQ(recorder_->record(35), 0);
        recorder_->storage.close();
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

    const TempFolder folder_;
    std::unique_ptr<TestRecorder> recorder_;
};

}  // namespace

TEST_F(RecordBackupTest, BringsAllHomeAlsoAfterAnInterruption) {
    EXPECT_TRUE(hasRecords(1));
    ASSERT_EQ(setRecordsLocked({recorder_->disks[1]}, Gate, {Noon + 3, Noon + 4}, true), 0);
    RecordBackup backup(recorder_->directories, Gate);
    int pieces = 0;
    EXPECT_EQ(backup.copyNext([&] { return ++pieces < 5; }), Result::RecordNotReady);
    EXPECT_TRUE(play(recorder_->disks, Gate, {Noon}) == recorder_->recorded) << "each picture once";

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

TEST_F(RecordBackupTest, IsPlayedAsAWholeMeanwhile) {
    RecordBackup backup(recorder_->directories, Gate);
    RecordPlayback playback;
    ASSERT_EQ(playback.open(recorder_->disks, Gate, {Noon}), 0);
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

TEST_F(RecordBackupTest, DeletesOnlyWhatItHasCopied) {
    // The clock goes back twice: a short file lies in the time of a long one, once after it and once before it.
    for (const auto& [begin, seconds] : {std::pair{100, 8}, {103, 3}, {203, 3}, {200, 8}}) {
        recorder_->camera.setTime(Noon + begin);
        ASSERT_EQ(recorder_->storage.open(Gate, true), 0);
        ASSERT_EQ(recorder_->record(seconds), 0);
        recorder_->storage.close();
    }
    RecordBackup backup(recorder_->directories, Gate);
    int result = 0, pieces = 0;
    while (result == 0) result = backup.copyNext([&] { return ++pieces > 0; });
    EXPECT_EQ(result, Result::RecordNoData);
    EXPECT_EQ(pieces, 35 + 22);
    EXPECT_FALSE(hasRecords(1));
    EXPECT_EQ(play({recorder_->disks[0]}, Gate, {Noon}).size(), recorder_->recorded.size());
}

TEST_F(RecordBackupTest, PassesOverAFileThatHasVanished) {
    const RecordDay day{recorder_->disks[1]->root(), sourceFolderName(Gate), dayName(Noon)};
    const auto entries = DayIndex::of(recorder_->disks[1], day)->read();
    ASSERT_TRUE(entries && entries->size() > 2);
    const std::string vanished = day.file(entries->front().head.fileName);
    std::filesystem::rename(vanished, folder_ / "elsewhere");
    RecordBackup backup(recorder_->directories, Gate);
    int result = 0;
    std::size_t files = 0;
    while (result == 0) result = backup.copyNext([] { return true; }), ++files;
    EXPECT_EQ(result, Result::RecordNoData);
    EXPECT_EQ(files, entries->size()) << "all others, and the answer that there are no more";
    std::filesystem::rename(folder_ / "elsewhere", vanished);
    EXPECT_EQ(backup.copyNext([] { return true; }), 0);
    EXPECT_FALSE(hasRecords(1));
}

TEST_F(RecordBackupTest, PassesOverAFileThatCannotBeRead) {
    const RecordDay day{recorder_->disks[1]->root(), sourceFolderName(Gate), dayName(Noon)};
    const auto entries = DayIndex::of(recorder_->disks[1], day)->read();
    ASSERT_TRUE(entries && entries->size() > 2);
    const std::string damaged = day.file(entries->front().head.fileName);
    std::filesystem::copy(damaged, folder_ / "whole");
    std::filesystem::resize_file(damaged, 50'000);
    RecordBackup backup(recorder_->directories, Gate);
    int result = 0, failures = 0;
    while (result != Result::RecordNoData && failures < 10) {
        result = backup.copyNext([] { return true; });
        failures += result == Result::RecordIoError ? 1 : 0;
    }
    EXPECT_EQ(failures, 3);
    const auto left = DayIndex::of(recorder_->disks[1], day)->read();
    EXPECT_TRUE(left && left->size() == 1) << "all others are home";
    std::filesystem::rename(folder_ / "whole", damaged);
    EXPECT_EQ(RecordBackup(recorder_->directories, Gate).copyNext([] { return true; }), 0);
    EXPECT_EQ(play({recorder_->disks[0]}, Gate, {Noon}).size(), recorder_->recorded.size());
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
    EXPECT_TRUE(play(recorder_->disks, Gate, {Noon}).size() >= recorder_->recorded.size());
}

TEST_F(RecordBackupTest, UsesTheBackupDiskWhileNoOtherWorks) {
    std::vector<std::string> heard;
    bool isAway = false;
    BackupServiceManager services(recorder_->directories);
    BackupServiceListener listener(recorder_->directories, services,
                                   {[](const RecordSource&) { return true; },
                                    [&](const RecordSource& source, bool on) {
                                        if (std::exchange(isAway, on) != on)
                                            heard.push_back(source.deviceId + (on ? " on" : " off"));
                                    }});
    std::vector<DirectorySettings> disks(2);
    disks[0].diskName = "ordinary";
    disks[1].diskName = "backup";
    EXPECT_FALSE(listener.follow(disks));
    disks[1].attribute = 4;
    EXPECT_TRUE(listener.follow(disks));
    const auto tell = [&](int code, const char* disk, int attribute = 1) {
        listener.onDisk({code, disk, "", 0, attribute});
    };
    using quenor::Second;
    listener.turn(0);
    tell(1, "backup");
    tell(2, "another");
    listener.turn(0);
    EXPECT_THAT(heard, ElementsAre());
    tell(2, "ordinary");
    listener.turn(Second);
    EXPECT_THAT(heard, ElementsAre("gate_1 on"));
    tell(1, "ordinary");
    listener.turn(100 * Second);
    EXPECT_EQ(heard.size(), 1) << "two minutes at least";
    listener.turn(122 * Second);
    EXPECT_THAT(heard, ElementsAre("gate_1 on", "gate_1 off"));
    EXPECT_EQ(services.stopBackup(Gate), 0) << "what the backup disk holds comes home";

    AlarmInfoEx full;
    full.setMajorType(5);
    full.setDeviceId("gate_1");
    full.setSourceId("3");
    full.setMinorType(RecorderAlarm::PicturesLost);
    listener.onAlarm(full);
    listener.turn(124 * Second);
    EXPECT_EQ(heard.size(), 2) << "still from the backup disk";
    listener.onAlarm(full);
    listener.turn(130 * Second);
    EXPECT_EQ(heard.size(), 3) << "a disk that is too slow";
    for (int second = 131; second <= 250; ++second) {
        listener.onAlarm(full);
        listener.turn(second * Second);
    }
    EXPECT_EQ(heard.size(), 4) << "the backup disk takes no pictures either";

    tell(2, "ordinary");
    listener.turn(251 * Second);
    tell(RecorderAlarm::DiskFull, "ordinary", StorageListener::AnyAttribute);
    listener.turn(400 * Second);
    EXPECT_EQ(heard.back(), "gate_1 on") << "what has failed may be full as well";
    tell(1, "ordinary");
    disks.pop_back();
    EXPECT_FALSE(listener.follow(disks));
    listener.turn(401 * Second);
    EXPECT_EQ(heard.back(), "gate_1 off") << "nobody backs up any more";
}
