#include "vexcore/RecordRetriever.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>

#include "platform/DiskFault.h"
#include "tests/Await.h"
#include "tests/ScriptProgram.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/Results.h"
#include "vexcore/disks/DiskMaker.h"

using namespace vexcore;

namespace {

constexpr std::int64_t Noon = 1'704'110'400;

RecordInfo record(std::uint32_t begin, std::uint32_t end) {
    RecordInfo info("gate", "", 3);
    info.setRecordBeginTime(begin);
    info.setRecordEndTime(end);
    return info;
}

RecordDirInfo directory(int kind, const std::string& name) {
    RecordDirInfo info;
    info.setDiskType(kind);
    info.setDiskName(name.c_str());
    info.setEnableFlag(true);
    return info;
}

/// Half a minute of a camera.
class RecordRetrieverTest : public testing::Test {
protected:
    RecordRetrieverTest() {
        recorder_.camera.setTime(Noon);
        EXPECT_EQ(recorder_.record(30), 0);
        recorder_.storage.close();
        RecordRetriever::setRecordDirList(all_);
    }

    const TempFolder folder_;
    TestRecorder recorder_{{folder_ / ""}, 8, {{"gate", "fe80::1", 3}}};
    // Of these only the first one can hold anything.
    const std::vector<RecordDirInfo> all_ = {directory(1, folder_ / ""), directory(6, "/"), directory(2, "/"),
                                             directory(9, "/")};
    RecordRetriever retriever_;
};

}  // namespace

TEST(RecordRetriever, NeedsDirectories) {
    RecordRetriever retriever;
    std::vector<RecordQueryResult> results;
    EXPECT_EQ(RecordRetriever::query({}, results), Result::RecordNoRoot);
    EXPECT_EQ(retriever.open(record(1, 0), true), Result::RecordNoRoot);
}

TEST_F(RecordRetrieverTest, GivesApplicationsWhatWasRecorded) {
    RecordRetriever::setRecordDirList({});  // which changes nothing
    std::vector<RecordQueryResult> results;
    EXPECT_EQ(RecordRetriever::query({}, results), 0);
    ASSERT_EQ(results.size(), 1);
    EXPECT_STREQ(results[0].getDeviceID(), "gate");
    EXPECT_STREQ(results[0].getDeviceIP(), "fe80--1");
    ASSERT_EQ(results[0].getRecordTimeSegment().size(), 1);
    const RecordTimeSegment& segment = results[0].getRecordTimeSegment()[0];
    EXPECT_EQ(segment.getRecordBeginTime(), Noon);
    EXPECT_EQ(segment.getRecordEndTime(), Noon + 30);

    ASSERT_EQ(retriever_.open(record(Noon, 0), true), 0);
    std::string played;
    char piece[5000];
    for (int count; (count = retriever_.read(piece, sizeof piece)) > 0;) played.append(piece, count);
    EXPECT_TRUE(played == recorder_.recorded);
    EXPECT_EQ(retriever_.getFileLength(), -1);

    std::vector<CameraInfo> cameras;
    EXPECT_EQ(RecordRetriever::getCameraList("2024-01-01", cameras), Result::RecordInvalidDate);
    EXPECT_EQ(RecordRetriever::getCameraList("20240101", cameras), 0);
    EXPECT_EQ(cameras.size(), 1);
    std::set<std::string> days;
    EXPECT_EQ(RecordRetriever::queryRecordDays(record(Noon, 0), days), 0);
    EXPECT_THAT(days, testing::ElementsAre("2024-01-01"));
    EXPECT_EQ(RecordRetriever::queryRecordDays({record(Noon, 0), {"gate", "", 0}}, days), Result::InvalidDevice);
}

/// Only who finds nothing at all has to know that a disk is missing.
TEST_F(RecordRetrieverTest, FindsDaysOfSomeCamerasThoughADiskIsMissing) {
    RecordRetriever::setRecordDirList({all_[0], directory(1, folder_ / "missing")});
    std::set<std::string> days;
    EXPECT_EQ(RecordRetriever::queryRecordDays({{"yard", "", 1}, record(Noon, 0)}, days), 0);
    EXPECT_THAT(days, testing::ElementsAre("2024-01-01"));
    EXPECT_EQ(RecordRetriever::queryRecordDays({{"yard", "", 1}, {"yard", "", 2}}, days), Result::RecordNoDeviceList);
    RecordRetriever::setRecordDirList(all_);
}

TEST_F(RecordRetrieverTest, LocksAlsoWhereNothingIsRecordedAnyMore) {
    RecordDirInfo retired = all_[0];
    retired.setAttribute(2);
    retired.setEnableFlag(false);
    RecordRetriever::setRecordDirList({retired});
    EXPECT_EQ(RecordRetriever::lockRecord(record(Noon, Noon + 5)), 0);
    std::vector<RecordQueryResult> results;
    RecordQueryCondition locked;
    locked.setLockFlag(true);
    EXPECT_EQ(RecordRetriever::query(locked, results), 0);
    ASSERT_EQ(results.size(), 1);
    ASSERT_EQ(results[0].getRecordTimeSegment().size(), 1);
    EXPECT_EQ(results[0].getRecordTimeSegment()[0].getRecordEndTime(), Noon + 6);
    RecordRetriever::setRecordDirList(all_);
    EXPECT_EQ(RecordRetriever::unlockRecord(record(Noon, Noon + 5)), 0);
    EXPECT_EQ(runRecords("check", folder_ / ""), "\n");
}

TEST_F(RecordRetrieverTest, LocksWhatJustComesHomeFromABackupDisk) {
    const TempFolder home;
    std::filesystem::create_directories(home / "record");
    RecordDirInfo backup = all_[0];
    backup.setAttribute(4);
    RecordRetriever::setRecordDirList({directory(1, home / ""), backup});
    const std::string source = "record/gate_fe80--1_3", day = source + "/2024-01-01";
    const std::string index = folder_ / (day + "/gate_fe80--1_3_2024-01-01.index");
    auto stuck = std::make_unique<quenor::DiskFault>(folder_ / day, quenor::DiskFault::Stuck);
    auto result = std::async(std::launch::async, [] { return RecordRetriever::lockRecord(record(Noon, Noon + 5)); });
    stuck->awaitCall();
    std::filesystem::copy(folder_ / source, home / source, std::filesystem::copy_options::recursive);
    std::ofstream(index, std::ios::binary) << std::string(DayIndex::FreshLength, '\xFF');
    stuck = nullptr;
    EXPECT_EQ(result.get(), 0);
    RecordRetriever::setRecordDirList(all_);
}

TEST_F(RecordRetrieverTest, TellsHowMuchThereIs) {
    std::vector<RecordDirSpaceInfo> spaces;
    RecordRetriever::getRecordDirSpaceInfoList(spaces);
    ASSERT_EQ(spaces.size(), 4);
    EXPECT_GT(spaces[0].getTotalSpace(), spaces[0].getFreeSpace());
    EXPECT_EQ(spaces[1].getTotalSpace(), 0);
    // On a copy of the disk, nothing waits to be recorded into.
    const TempFolder copy;
    std::filesystem::create_directories(copy / "record");
    std::filesystem::copy(folder_ / "record/gate_fe80--1_3", copy / "record/gate_fe80--1_3",
                          std::filesystem::copy_options::recursive);
    RecordRetriever::setRecordDirList({all_[0], directory(1, copy / "")});
    RecordRetriever::getRecordDirSpaceInfoList(spaces);
    EXPECT_GT(spaces[0].getRecordFileSize(), 0);
    EXPECT_EQ(spaces[1].getRecordFileSize(), spaces[0].getRecordFileSize());
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(copy / "record"), {}), 1);
}

TEST_F(RecordRetrieverTest, DeletesRecordings) {
    EXPECT_TRUE(RecordRetriever::deleteRecord(record(Noon, Noon + 100)));
    EXPECT_EQ(retriever_.open(record(Noon, 0), true), Result::RecordNoData);
    EXPECT_EQ(retriever_.open("gate_1_3_20240101120000.ts"), Result::RecordNoRoot);  // there is no server
    char piece[100];
    EXPECT_EQ(retriever_.read(piece, 1), -712);
}

/// As a global variable of an application may that is older than all that the library has.
TEST(RecordRetriever, SearchesUntilTheVeryEndOfAProgram) {
    const auto searchLast = [] {
        std::atexit([] {
            std::vector<RecordQueryResult> results;
            std::_Exit(RecordRetriever::query({}, results) == 0 && results.size() == 1 ? 0 : 1);
        });
        const TempFolder folder;
        TestRecorder recorder{{folder / ""}, 8, {{"gate", "fe80::1", 3}}};
        recorder.camera.setTime(Noon);
        recorder.record(3);
        recorder.storage.close();
        RecordRetriever::setRecordDirList({directory(1, folder / "")});
        std::exit(2);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    EXPECT_EXIT(searchLast(), testing::ExitedWithCode(0), "");
}

TEST(RecordRetriever, LetsADiskGoThatWasTakenOffTheList) {
    const TempFolder folder, other;
    {
        TestRecorder recorder({folder / ""}, 8, {{"gate", "10.0.0.5", 3}});
        recorder.camera.setTime(Noon);
        ASSERT_EQ(recorder.record(30), 0);
    }
    const auto countOpenFiles = [&] {
        const std::filesystem::directory_iterator files("/proc/self/fd");
        return std::count_if(begin(files), end(files), [&](const auto& file) {
            std::error_code gone;  // the one that lists them
            return std::filesystem::read_symlink(file, gone).string().starts_with(folder.path());
        });
    };
    RecordRetriever::setRecordDirList({directory(1, folder / "")});
    RecordRetriever retriever;
    ASSERT_EQ(retriever.open(record(Noon, 0), true), 0);
    char piece[5000];
    EXPECT_GT(retriever.read(piece, sizeof piece), 0);
    EXPECT_GT(countOpenFiles(), 0);
    RecordRetriever::setRecordDirList({directory(1, other / "")});
    for (int i = 0; i < 2; ++i) EXPECT_EQ(retriever.read(piece, sizeof piece), Result::RecordDirectoriesChanged);
    EXPECT_TRUE(comesTrue([&] { return countOpenFiles() == 0; }));  // somebody may still read its indexes ahead
    EXPECT_LT(retriever.locateTime(Noon), 0);
}

TEST(RecordRetriever, PlaysTheFilesOfAServerByTheirNames) {
    const TempFolder folder;
    ScriptProgram server("vexcore/disks/ftp_server.py", {folder / ""});
    const std::string place = "me(p@ss()@ftp://127.0.0.1:" + server.readLine() + "/videos";
    const std::string day = "/record/gate_10.0.0.5_3/2024-01-01";
    std::filesystem::create_directories(folder / "videos" + day);
    std::string recorded;
    for (int i = 0; i < 100'000; ++i) recorded += std::to_string(i);
    std::ofstream(folder / "videos" + day + "/gate_10.0.0.5_3_20240101120000.ts") << recorded;

    RecordRetriever::setRecordDirList({directory(3, place)});
    std::vector<RecordFileEx> files;
    RecordQueryCondition wanted;
    const std::pair<std::int64_t, std::size_t> begins[] = {{Noon + 1, 0}, {Noon, 1}, {Noon - 50, 1}};
    for (const auto& [begin, count] : begins) {
        files.clear();
        wanted.setRecordBeginTime(static_cast<std::uint32_t>(begin));
        wanted.setRecordEndTime(static_cast<std::uint32_t>(begin + 50));
        EXPECT_EQ(RecordRetriever::queryWithoutIndex(wanted, files), 0);
        EXPECT_EQ(files.size(), count) << begin;
    }
    ASSERT_EQ(files.size(), 1);
    EXPECT_STREQ(files[0].getDeviceId(), "gate");
    EXPECT_EQ(files[0].getRecordFileBeginTime(), Noon);
    RecordRetriever retriever;
    ASSERT_EQ(retriever.open(files[0].getRecordFileName()), 0);
    EXPECT_EQ(retriever.getFileLength(), recorded.size());
    std::string played;
    char piece[5000];
    for (int count; (count = retriever.read(piece, sizeof piece)) > 0;) played.append(piece, count);
    EXPECT_TRUE(played == recorded);

    EXPECT_EQ(retriever.open("gate_10.0.0.5_3_20240101120001.ts"), -101);
    EXPECT_EQ(retriever.open("../gate_10.0.0.5_3_20240101120000.ts"), Result::RecordInvalidFileName);
    EXPECT_EQ(retriever.open(nullptr), Result::RecordInvalidFileName);
}
