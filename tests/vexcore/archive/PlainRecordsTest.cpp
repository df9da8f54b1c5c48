#include "vexcore/Results.h"
#include "vexcore/archive/PlainRecords.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "tests/ScriptProgram.h"
#include "tests/TempFolder.h"
#include "tests/vexcore/disks/PlainDisk.h"
#include "tests/vexcore/storage/TestCamera.h"
#include "vexcore/RecordRetriever.h"

using namespace vexcore;

namespace {

constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

std::string segmentsOf(const std::vector<RecordQueryResult>& results) {
    std::string text;
    for (const RecordQueryResult& result : results) {
        for (const RecordTimeSegment& segment : result.getRecordTimeSegment()) {
            text += std::to_string(segment.getRecordBeginTime() - Noon) + "-" +
                    std::to_string(segment.getRecordEndTime() - Noon) + " ";
        }
    }
    return text;
}

/// A disk on which one file never ends, or can't be read, whatever length it has.
class EndlessDisk : public LocalDisk {
public:
    EndlessDisk(std::int64_t length, bool isReadable) : LocalDisk("/"), length_(length), isReadable_(isReadable) {}
    bool list(const std::string&, std::vector<quenor::FolderEntry>& entries) override {
        entries = {{recordFileName("gate_10.0.0.5_3", Noon), false, length_}};
        return true;
    }
    std::unique_ptr<DiskFile> open(const std::string&, FileUse) override { return std::make_unique<File>(*this); }

    std::int64_t asked = 0;

private:
    struct File : DiskFile {
        explicit File(EndlessDisk& its) : disk(its) {}
        std::int64_t read(void* buffer, std::size_t length, std::int64_t) override {
            disk.asked += static_cast<std::int64_t>(length);
            if (!disk.isReadable_) return -1;
            std::memset(buffer, 0, length);
            return disk.asked < 100'000'000 ? static_cast<std::int64_t>(length) : 0;  // long enough
        }
        bool write(const void*, std::size_t, std::int64_t) override { return false; }
        bool sync() override { return false; }
        std::int64_t length() override { return disk.length_; }
        EndlessDisk& disk;
    };
    const std::int64_t length_;
    const bool isReadable_;
};

}  // namespace

TEST(PlainRecords, AreReadNoFurtherThanTheyGo) {
    constexpr std::int64_t Largest = 5'000'000;
    const RecordDay day{"/", "gate_10.0.0.5_3", "2024-01-01"};
    for (const std::int64_t length : {std::int64_t{1'000'000}, std::int64_t{10'000'000'000}}) {
        EndlessDisk disk(length, true);
        const auto entries = readPlainDay(disk, day);
        ASSERT_TRUE(entries != nullptr && entries->size() == 1);
        EXPECT_LT(disk.asked, Largest);
        EndlessDisk broken(length, false);
        EXPECT_EQ(findPreviousKey(*broken.open("", FileUse::Read), entries->front(), length).offset, 0);
        EXPECT_LT(broken.asked, Largest);
    }
}

TEST(PlainRecords, LastAsLongWhereKeyPicturesAreFarApart) {
    for (const std::int64_t begin : {Noon, std::int64_t{3600}}) {  // and where a computer's clock begins anew
        const TempFolder folder;
        const RecordDay day{folder / "", "gate_10.0.0.5_3", dayName(begin)};
        std::filesystem::create_directories(day.folder());
        TestCamera camera(begin, 1'000'000);
        std::ofstream file(day.file(recordFileName(day.source, begin)), std::ios::binary);
        for (int i = 0; i < 3; ++i) file << camera.next().packets;
        file.close();
        PlainDisk disk(folder / "");
        const auto entries = readPlainDay(disk, day);
        ASSERT_TRUE(entries != nullptr && entries->size() == 1);
        EXPECT_EQ(entries->front().endTime(), begin + 3);
    }
}

TEST(PlainRecords, AreFoundAndPlayedWithoutAnIndex) {
    const TempFolder folder;
    const std::string day = folder / "videos/record/gate_10.0.0.5_3/2024-01-01/";
    std::filesystem::create_directories(day);
    TestCamera camera(Noon, 20'000);
    std::vector<std::string> seconds;
    const auto record = [&](int count) {
        std::ofstream file(day + recordFileName("gate_10.0.0.5_3", camera.time()), std::ios::binary);
        for (int i = 0; i < count; ++i) {
            seconds.push_back(camera.next().packets);
            file << seconds.back();
        }
    };
    record(100);
    camera.setTime(Noon + 200);
    record(10);

    ScriptProgram server("vexcore/disks/ftp_server.py", {folder / ""});
    RecordDirInfo directory;
    directory.setDiskType(3);
    directory.setDiskName(("me(p@ss()@ftp://127.0.0.1:" + server.readLine() + "/videos").c_str());
    directory.setEnableFlag(true);
    RecordRetriever::setRecordDirList({directory});

    std::vector<RecordQueryResult> results;
    EXPECT_EQ(RecordRetriever::query({}, results), 0);
    EXPECT_EQ(segmentsOf(results), "0-100 200-210 ");
    RecordQueryCondition part;
    part.setRecordBeginTime(Noon + 50);
    part.setRecordEndTime(Noon + 205);
    EXPECT_EQ(RecordRetriever::queryWithoutIndex(part, results), 0);
    EXPECT_EQ(segmentsOf(results), "50-100 200-205 ");
    RecordInfo gate("gate", "", 3);
    int last = 0;
    EXPECT_EQ(RecordRetriever::getLastRecordTime(gate, &last), 0);
    EXPECT_EQ(last, Noon + 210);
    std::set<std::string> days;
    EXPECT_EQ(RecordRetriever::queryRecordDays(gate, days), 0);
    EXPECT_THAT(days, testing::ElementsAre("2024-01-01"));

    gate.setRecordBeginTime(Noon + 70);
    gate.setRecordEndTime(Noon + 204);
    RecordRetriever retriever;
    ASSERT_EQ(retriever.open(gate, true), 0);
    std::vector<char> piece(seconds[0].size());
    const auto next = [&] {
        const int count = retriever.read(piece.data(), static_cast<int>(piece.size()));
        const std::string bytes(piece.data(), std::max(count, 0));
        const auto found = std::find(seconds.begin(), seconds.end(), bytes);
        return count > 0 ? static_cast<int>(found - seconds.begin()) : count;
    };
    for (int second = 70; second < 105; ++second) EXPECT_EQ(next(), second);
    EXPECT_EQ(next(), 0);
    EXPECT_EQ(retriever.locateTime(Noon + 81), 0);
    EXPECT_EQ(next(), 81);
    EXPECT_EQ(retriever.locatePreIFrame(), 0);
    EXPECT_EQ(next(), 80);
    EXPECT_EQ(retriever.locateNextIFrame(), 0);
    EXPECT_EQ(next(), 82);
    EXPECT_EQ(RecordRetriever::lockRecord(gate), Result::RecordNoRoot);

    const std::string file = recordFileName("gate_10.0.0.5_3", Noon + 1);
    EXPECT_EQ(retriever.open(file.c_str()), Result::NoSuchFile);
    RecordDirInfo off = directory;  // where nothing answers
    off.setDiskName("me(p@ss()@ftp://127.0.0.1:1/videos");
    RecordRetriever::setRecordDirList({off});
    std::vector<RecordFileEx> files;
    EXPECT_LT(RecordRetriever::queryWithoutIndex({}, files), 0) << "its thread may have found that out already";
    EXPECT_EQ(retriever.open(file.c_str()), Result::RecordOpenFailed);

    // With a disk beside the server, nobody is told that more was done than could be.
    gate.setRecordBeginTime(Noon);
    RecordDirInfo disk, missing;
    for (RecordDirInfo* local : {&disk, &missing}) {
        local->setDiskType(1);
        local->setEnableFlag(true);
    }
    disk.setDiskName((folder / "").c_str());
    missing.setDiskName((folder / "missing").c_str());
    for (const RecordDirInfo& other : {directory, missing}) {
        RecordRetriever::setRecordDirList({disk, other});
        EXPECT_LT(RecordRetriever::lockRecord(gate), 0);
        EXPECT_FALSE(RecordRetriever::deleteRecord(gate));
        EXPECT_LT(RecordRetriever::clearDeviceRecord("gate"), 0);
    }
    RecordRetriever::setRecordDirList({disk});
    EXPECT_EQ(RecordRetriever::clearDeviceRecord("gate"), 0);
}
