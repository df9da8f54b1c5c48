#include "vexcore/Results.h"
#include "vexcore/pictures/SnapshotStorage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/storage/RecordTree.h"
#include "vexcore/domain/SnapshotName.h"
#include "vexcore/pictures/SnapshotDirectory.h"
#include "vexcore/pictures/SnapshotFiles.h"
#include "vexcore/pictures/SnapshotSearch.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"ga,te_1", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00
using quenor::Second;
constexpr std::int64_t FileSize = SnapshotDirectory::FileSize;

std::string picture(std::size_t size, int number = 0) {
    return "\xFF\xD8" + std::to_string(number) + std::string(size, 'p') + "\xFF\xD9";
}
Bytes bytesOf(const std::string& text) { return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}; }

class SnapshotStorageTest : public testing::Test {
protected:
    SnapshotStorageTest()
        : directories([this](const DirectorySettings& settings) {
              auto directory = std::make_shared<SnapshotDirectory>(settings, disk);
              directory->turn(nullptr);  // its own thread would do so a moment later
              return directory;
          }) {
        quenor::Settings::instance().logFolder = folder / "log";
        directories.setPolicy({Gate});
        directories.setDirectories({settings()});
        EXPECT_EQ(storage.open(Gate, false), 0);
    }
    ~SnapshotStorageTest() override {
        storage.close();
        directories.stop();
        quenor::Settings::instance().logFolder.clear();
    }
    DirectorySettings settings() const {
        DirectorySettings settings;
        settings.root = disk->root();
        return settings;
    }
    static RecordBlock block(const std::string& bytes, std::int64_t time,
                             const std::vector<RecordReason>& reasons = {}) {
        RecordBlock block;
        block.packets = bytesOf(bytes);
        block.time = time;
        block.reasons = reasons;
        return block;
    }
    int store(const std::string& bytes, std::int64_t time, const std::vector<RecordReason>& reasons = {}) {
        return storage.write(block(bytes, time, reasons));
    }
    std::vector<std::int64_t> times(const SnapshotQuery& query = {}) const {
        std::vector<StoredSnapshot> found;
        EXPECT_EQ(searchSnapshots({disk}, query, found), 0);
        std::vector<std::int64_t> all;
        for (const StoredSnapshot& one : found) all.push_back(one.time - Noon * 1000);
        return all;
    }
    std::vector<std::string> files() const {
        std::vector<std::string> names;
        for (const auto& file : std::filesystem::recursive_directory_iterator(folder / "snapshot")) {
            if (file.path().extension().string().starts_with(".mjpeg")) names.push_back(file.path().string());
        }
        return names;
    }

    const TempFolder folder;
    const std::shared_ptr<Disk> disk = std::make_shared<LocalDisk>(folder / "");
    RecordDirectories directories;
    SnapshotStorage storage{directories};
};

}  // namespace

/// A disk may answer long after somebody else has gone on for who waits for it.
TEST_F(SnapshotStorageTest, KeepsWhatTwoStoreForOneCamera) {
    ASSERT_EQ(store(picture(10, 1), Noon * Second), 0);
    SnapshotStorage next(directories);
    ASSERT_EQ(next.open(Gate, false), 0);
    ASSERT_EQ(next.write(block(picture(10, 2), (Noon + 10) * Second)), 0);
    ASSERT_EQ(store(picture(10, 3), (Noon + 1) * Second), 0);
    ASSERT_EQ(next.write(block(picture(10, 4), (Noon + 11) * Second)), 0);
    EXPECT_THAT(times(), testing::ElementsAre(0, 1000, 10'000, 11'000));

    storage.close();
    next.close();
    RecordRequest request{Gate, Noon + 20};
    request.mayContinue = true;
    RecordPlace first, second;
    const auto directory = directories.directories()[0];
    EXPECT_EQ(directory->createFile(request, first), 0);
    EXPECT_TRUE(directory->createFile(request, second) != 0 || first.path() != second.path());
}

TEST_F(SnapshotStorageTest, KeepsPicturesThatAreFoundAndReadAgain) {
    ASSERT_EQ(store(picture(100, 1), Noon * Second), 0);
    ASSERT_EQ(store(picture(70'000, 2), Noon * Second + 1'500'000, {{5, 3}}), 0);
    storage.close();
    EXPECT_EQ(store(picture(1), Noon * Second), Result::RecordWriteFailed);
    ASSERT_EQ(storage.open(Gate, false), 0);
    ASSERT_EQ(store(picture(30, 3), Noon * Second + 4'000'000, {{1, 2}, {0, 1}, {0, 2}}), 0);
    EXPECT_EQ(files().size(), 1);

    EXPECT_THAT(times(), testing::ElementsAre(0, 1500, 4000));
    EXPECT_THAT(times({Gate, Noon * 1000, Noon * 1000 + 4000}), testing::ElementsAre(0, 1500));
    EXPECT_THAT(times({.cameras = {}, .begin = 0, .end = 0, .policyTypes = 2}), testing::ElementsAre(1500, 4000));
    EXPECT_THAT(times({.cameras = RecordSource{"other", "10.0.0.5", 3}}), testing::IsEmpty());
    std::vector<StoredSnapshot> found;
    ASSERT_EQ(searchSnapshots({disk}, {.policyTypes = 4}, found), 0);
    const auto name = SnapshotName::parse(found.at(0).name);
    ASSERT_TRUE(name);
    std::string read;
    EXPECT_EQ(readSnapshot({disk}, {name->deviceId, name->deviceIp, name->camera}, name->time, read), 0);
    EXPECT_EQ(read, picture(30, 3));
    EXPECT_EQ(readSnapshot({disk}, Gate, Noon * 1000 + 4001, read), Result::RecordNoData);

    EXPECT_EQ(runRecords("pictures", disk->root()),
              "ga,te_1_10.0.0.5_3_20240101120000000_1.jpg 105 good\n"
              "ga,te_1_10.0.0.5_3_20240101120001500_2.jpg 70005 good\n"
              "ga,te_1_10.0.0.5_3_20240101120004000_6.jpg 35 good\n");
    EXPECT_EQ(deleteSnapshots({disk}, {Gate, Noon * 1000, Noon * 1000 + 1}), 0);
    EXPECT_THAT(times(), testing::ElementsAre(1500, 4000));
    EXPECT_EQ(readSnapshot({disk}, Gate, Noon * 1000 + 4000, read), 0);
    EXPECT_EQ(read, picture(30, 3));
}

TEST_F(SnapshotStorageTest, BeginsAnotherFileWhenTimeGoesBackOrTheFileIsFull) {
    ASSERT_EQ(store(picture(10), Noon * Second), 0);
    ASSERT_EQ(store(picture(10), (Noon - 5) * Second), 0);
    EXPECT_EQ(files().size(), 2);
    for (int i = 0; i < 7; ++i) ASSERT_EQ(store(picture(10'000'000), (Noon + i) * Second), 0);
    EXPECT_EQ(files().size(), 3);
    EXPECT_EQ(times().size(), 9);
    std::stringstream log;
    log << std::ifstream(folder / "log/recordError.log").rdbuf();
    EXPECT_THAT(
        log.str(),
        testing::EndsWith("device(ga,te_1, 10.0.0.5, 3) need changeFile, nRet = -737, nTimeStamp = 1704110395000\n"));
    EXPECT_EQ(store(std::string(10'485'760, 'x'), (Noon + 9) * Second), Result::RecordWriteFailed);
    EXPECT_EQ(store("", (Noon + 9) * Second), Result::RecordWriteFailed);
}

TEST_F(SnapshotStorageTest, MakesRoomByTheEarliestAndNeverByWhatIsWritten) {
    const RecordSource other{"yard", "10.0.0.6", 1};
    directories.setPolicy({other});
    SnapshotStorage yard(directories);
    ASSERT_EQ(yard.open(other, false), 0);
    const std::string first = picture(10, 7);
    ASSERT_EQ(yard.write(block(first, (Noon - 1000) * Second)), 0);  // the earliest, and open
    for (int i = 0; i < 6; ++i) ASSERT_EQ(store(picture(10), (Noon - i) * Second), 0);
    EXPECT_EQ(files().size(), 4);
    EXPECT_THAT(times(), testing::ElementsAre(-1'000'000, -5000, -4000, -3000));  // the last ones came with the search
    ASSERT_EQ(yard.write(block(first, Noon * Second)), 0);
    std::string read;
    EXPECT_EQ(readSnapshot({disk}, other, Noon * 1000, read), 0);
    EXPECT_EQ(read, first);
}

TEST_F(SnapshotStorageTest, DeletesNothingWhereThatDoesNotHelp) {
    for (int i = 0; i < 4; ++i) ASSERT_EQ(store(picture(10), (Noon - i) * Second), 0);
    const RecordSource other{"yard", "10.0.0.6", 1};
    std::ofstream(folder / "snapshot/yard_10.0.0.6_1") << "no folder";
    directories.setPolicy({other});
    SnapshotStorage yard(directories);
    ASSERT_EQ(yard.open(other, false), 0);
    const std::string one = picture(10);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(yard.write(block(one, Noon * Second)), Result::RecordIndexCreateFailed);
    EXPECT_EQ(times().size(), 3);  // one made room, before it was known
}

TEST_F(SnapshotStorageTest, MakesRoomOnADiskThatOthersHaveFilled) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=100m none $TMPDIR")) return;
    ASSERT_EQ(store(picture(10), Noon * Second), 0);
    ASSERT_EQ(store(picture(10), (Noon - 1) * Second), 0);
    EXPECT_THAT(times(), testing::ElementsAre(-1000));
}

TEST_F(SnapshotStorageTest, AFailedWriteShiftsNoLaterPicture) {
    ASSERT_EQ(store(picture(1000, 1), Noon * Second), 0);
    {
        const quenor::DiskFault full(folder / "", quenor::DiskFault::ReadOnly);
        EXPECT_NE(store(picture(500, 2), (Noon + 1) * Second), 0);
    }
    directories.directories()[0]->turn(nullptr);
    ASSERT_EQ(store(picture(2000, 3), (Noon + 2) * Second), 0);
    ASSERT_EQ(store(picture(10, 4), (Noon + 3) * Second), 0);
    EXPECT_THAT(times(), testing::ElementsAre(0, 2000, 3000));
    std::string read;
    EXPECT_EQ(readSnapshot({disk}, Gate, (Noon + 3) * 1000, read), 0);
    EXPECT_EQ(read, picture(10, 4));
}

TEST_F(SnapshotStorageTest, DeletesByAgeOnlyWhatItCanJudge) {
    SourcePolicy keeps{Gate};
    keeps.isCycle = false;
    keeps.keepDays = 2;
    directories.setPolicy(keeps);
    directories.setDirectories({});
    directories.setDirectories({settings()});
    ASSERT_EQ(store(picture(10), Noon * Second), 0);
    const auto directory = directories.directories()[0];
    directory->deleteOutdated(Noon + 9 * 86'400);
    EXPECT_EQ(times().size(), 1);  // it is being written
    storage.close();
    {
        const quenor::DiskFault gone(folder / "", quenor::DiskFault::Gone);
        directory->turn(nullptr);
        directory->deleteOutdated(Noon + 9 * 86'400);
    }
    directory->turn(nullptr);
    directory->deleteOutdated(Noon + 2 * 86'400);
    EXPECT_EQ(times().size(), 1);
    directory->deleteOutdated(Noon + 2 * 86'400 + 1);
    EXPECT_EQ(times().size(), 0);
    ASSERT_EQ(storage.open(Gate, false), 0);
    ASSERT_EQ(store(picture(10), Noon * Second), 0);
    storage.close();
    std::filesystem::resize_file(folder / "snapshot/ga,te_1_10.0.0.5_3/2024-01-01/ga,te_1_10.0.0.5_3_2024-01-01.index",
                                 0);
    directory->deleteOutdated(Noon + 4 * 86'400);
    EXPECT_THAT(files(), testing::ElementsAre(testing::HasSubstr("useableDir")));
    EXPECT_FALSE(std::filesystem::exists(folder / "snapshot/ga,te_1_10.0.0.5_3"));
}

TEST(SnapshotSearch, TakesNoMissingDiskForOneWithoutPictures) {
    struct MissingDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        bool isBarePlace() const override { return true; }
    };
    const TempFolder folder;
    std::vector<StoredSnapshot> found;
    EXPECT_EQ(searchSnapshots({std::make_shared<LocalDisk>(folder / "")}, {}, found), 0);
    EXPECT_NE(searchSnapshots({std::make_shared<MissingDisk>(folder / "")}, {}, found), 0);
}

TEST(SnapshotIndex, WritesAndReadsNineBytes) {
    const SnapshotIndexEntry entry{1500, 2, 70000, false};
    const std::string bytes = entry.encode();
    EXPECT_EQ(bytes, "\xF0\xDC\x05" + std::string(2, '\0') + "\xE2\x70\x11\x01");
    EXPECT_EQ(SnapshotIndexEntry::parse(bytesOf(bytes)), entry);
    EXPECT_EQ(SnapshotIndexEntry::parse(bytesOf(bytes.substr(0, 8))), std::nullopt);
    EXPECT_EQ(SnapshotIndexEntry::parse(bytesOf("\xFF" + bytes)), std::nullopt);
    EXPECT_EQ(SnapshotIndexEntry::parse(bytesOf(SnapshotIndexEntry{-1000, 1, 5, true}.encode()))->timeOffset, -1000);
}

TEST(SnapshotIndex, GoesOnBehindWhatAKilledProcessLeft) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    ASSERT_EQ(disk->check(), Disk::Usable);
    const RecordDay day{disk->root(), "dev_1_1", "2024-01-01", SnapshotTop};
    ASSERT_TRUE(disk->makeFolder(day.folder()));
    const SnapshotIndex index(disk, day);
    std::vector<SnapshotFileEntry> files;
    EXPECT_TRUE(index.read(files));
    for (const char* name : {"a", "b", "c"})
        ASSERT_TRUE(index.addFile(name, 1 << 24));  // escaped: three zeros and a one
    ASSERT_TRUE(index.read(files));
    ASSERT_EQ(files.size(), 3);
    EXPECT_FALSE(files[1].canGrow);
    ASSERT_TRUE(index.addPicture(files[2], {1, 1, 10, false}) && index.addPicture(files[2], {2, 1, 20, false}));
    ASSERT_TRUE(index.erase("b"));
    std::ofstream(day.index(), std::ios::binary | std::ios::app) << "\xF0half";
    ASSERT_TRUE(index.read(files));
    ASSERT_EQ(files.size(), 2);
    EXPECT_EQ(files[1].dataSize(), 30);
    EXPECT_EQ(files[1].beginTime, 1 << 24);
    ASSERT_TRUE(files[1].canGrow);
    ASSERT_TRUE(index.addPicture(files[1], {3, 1, 40, false}) && index.addFile("d", 5));
    ASSERT_TRUE(index.read(files));
    ASSERT_EQ(files.size(), 3);
    EXPECT_EQ(files[1].dataSize(), 70);
    EXPECT_EQ(files[2].fileName, "d");
}

TEST(SnapshotIndex, HoldsAgainstAnyBytes) {
    std::string index = encodeIndexFrame("a," + std::string(18, '\1')) + SnapshotIndexEntry{1, 1, 10, false}.encode();
    index += encodeIndexFrame("b," + std::string(4, '\1') + std::string(14, '\0')) + std::string(9, '\xFF');
    for (std::size_t i = 0; i < index.size(); ++i) {
        parseSnapshotIndex(bytesOf(index.substr(0, i)));
        for (int value = 0; value < 256; ++value) {
            std::string changed = index;
            changed[i] = static_cast<char>(value);
            for (const SnapshotFileEntry& file : parseSnapshotIndex(bytesOf(changed))) {
                ASSERT_LE(file.end, changed.size());
                ASSERT_TRUE(isNamePart(file.fileName));
            }
        }
    }
}
