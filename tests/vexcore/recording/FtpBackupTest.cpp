#include "vexcore/Results.h"
#include "vexcore/recording/RecordBackup.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <numeric>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "tests/ScriptProgram.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/playback/RecordKeeping.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"gate_1", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

/// What a camera recorded onto a backup disk comes home, and one of both lies on an FTP server.
class FtpBackupTest : public testing::Test, HeldFrames {
protected:
    void start(DiskKind home, DiskKind backup) {
        const std::string server = "me(p@ss()@ftp://127.0.0.1:" + server_.readLine();
        std::vector<DirectorySettings> both(2);
        both[0].kind = home;
        both[0].diskName = "/home";
        both[1].kind = backup;
        both[1].diskName = "/backup";
        both[1].attribute = 4;
        for (DirectorySettings& settings : both) {
            std::filesystem::create_directory(folder_.path() + settings.diskName);
            settings.diskName = (settings.kind == DiskKind::Ftp ? server : folder_.path()) + settings.diskName;
            settings.root = findRoot(settings.kind, settings.diskName);
            settings.usableSpace = 4 * (settings.fileSize = 64 << 20);
        }
        directories_.setPolicy({Gate});
        directories_.setDirectories(both);
        for (const auto& directory : directories_.directories()) {
            directory->turn(nullptr);
            disks_.emplace_back(directory, &directory->disk());
        }
    }
    void TearDown() override { directories_.stop(); }

    /// Records so many seconds, of which one may be locked.
    void record(TestCamera& camera, int seconds, int locked = -1) {
        ASSERT_EQ(storage_.open(Gate, true), 0);
        for (int i = 0; i < seconds; ++i) {
            const TestCamera::Second second = camera.next();
            RecordBlock block = second.block();
            block.isLocked = i == locked;
            ASSERT_EQ(storage_.write(block), 0);
            recorded_.push_back(second.packets);
        }
        storage_.close();
    }
    std::string all() const { return std::accumulate(recorded_.begin(), recorded_.end(), std::string()); }
    /// Where the recording that begins at noon lies, below either disk.
    static std::string file() {
        return "/record/gate_1_10.0.0.5_3/2024-01-01/" + recordFileName("gate_1_10.0.0.5_3", Noon);
    }
    bool isEvidenceAtHome() const {
        const RecordDay day{disks_[0]->root(), sourceFolderName(Gate), dayName(Noon)};
        return DayIndex::of(disks_[0], day, IndexKind::Backup)->read()->front().isLocked();
    }
    bool continueAt(std::int64_t) override { return true; }

    const TempFolder folder_;
    ScriptProgram server_{"vexcore/disks/ftp_server.py", {folder_ / ""}};
    RecordDirectories directories_;
    RecordStorage storage_{directories_, *this};
    RecordBackup backup_{directories_, Gate};
    Disks disks_;  // at home and for backups
    std::vector<std::string> recorded_;
};

bool goOn() { return true; }

}  // namespace

/// Live cameras go first, so minutes pass until a copy that broke off is compared. The server does all at once.
TEST_F(FtpBackupTest, BlamesNoServerForItsOwnRests) {
    quenor::ClockShift clock;
    start(DiskKind::Ftp, DiskKind::Local);
    TestCamera camera(Noon, 500'000);
    record(camera, 8);
    int pieces = 0;
    EXPECT_EQ(backup_.copyNext([&] { return ++pieces < 3; }), Result::RecordNotReady);
    const auto rest = [&] {
        clock.advance(60 * quenor::Second);
        return true;
    };
    EXPECT_EQ(backup_.copyNext(rest), 0);
    EXPECT_EQ(disks_[0]->check(), Disk::Usable);
    EXPECT_TRUE(play({disks_[0]}, Gate, {Noon}) == all());
}

/// Nothing can be locked there.
TEST_F(FtpBackupTest, LeavesEvidenceWhereOnlyAServerWouldTakeIt) {
    start(DiskKind::Ftp, DiskKind::Local);
    TestCamera camera(Noon);
    record(camera, 1);
    ASSERT_EQ(setRecordsLocked({disks_[1]}, Gate, {Noon}, true), 0);
    EXPECT_EQ(backup_.copyNext(goOn), Result::RecordNoData);
    EXPECT_TRUE(play({disks_[1]}, Gate, {Noon}) == all());
    ASSERT_EQ(setRecordsLocked({disks_[1]}, Gate, {Noon}, false), 0);
    EXPECT_EQ(backup_.copyNext(goOn), 0);
}

/// Some say that they have all, though their disk had no room for the end.
TEST_F(FtpBackupTest, CopiesAgainWhatAServerHasLostTheEndOf) {
    start(DiskKind::Ftp, DiskKind::Local);
    TestCamera camera(Noon, 500'000);
    record(camera, 1);
    const std::string copy = folder_ / "home" + file();
    const auto loseEnd = [&] {
        std::filesystem::resize_file(copy, all().size() - 1);
        return true;
    };
    EXPECT_EQ(backup_.copyNext(loseEnd), Result::RecordWriteFailed);
    EXPECT_EQ(backup_.copyNext(goOn), 0);
    EXPECT_EQ(std::filesystem::file_size(copy + "1"), all().size());
}

/// A server has no index, so a file there counts as a whole.
TEST_F(FtpBackupTest, BringsEachSecondHomeFromAServer) {
    start(DiskKind::Local, DiskKind::Ftp);
    TestCamera camera(Noon, 5000);
    record(camera, 20, 7);
    // Another program may still record into that file: no server tells of it.
    const auto recordMore = [&] {
        recorded_.push_back(camera.next().packets);
        std::ofstream(folder_ / "backup" + file(), std::ios::binary | std::ios::app) << recorded_.back();
        return true;
    };
    EXPECT_EQ(backup_.copyNext(recordMore), Result::RecordIoError);
    int plays = 0;
    const auto watch = [&] {
        EXPECT_TRUE(play({disks_[1], disks_[0]}, Gate, {Noon}) == all()) << "once, though both have it";
        return ++plays > 0;
    };
    EXPECT_EQ(backup_.copyNext(watch), 0);
    EXPECT_GT(plays, 0);
    EXPECT_TRUE(play({disks_[0]}, Gate, {Noon}) == all());
    EXPECT_TRUE(play({disks_[0]}, Gate, {Noon + 20}) == recorded_[20]);
    EXPECT_TRUE(isEvidenceAtHome());
}

/// They left the mark of a day with evidence empty.
TEST_F(FtpBackupTest, LocksWhatEarlierProgramsHaveMarked) {
    start(DiskKind::Local, DiskKind::Ftp);
    TestCamera camera(Noon);
    const std::string path = folder_ / "backup" + file();
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(std::filesystem::path(path).replace_filename("record.lock")).flush();
    std::ofstream(path, std::ios::binary) << camera.next().packets;
    EXPECT_EQ(backup_.copyNext(goOn), 0);
    EXPECT_TRUE(isEvidenceAtHome());
}
