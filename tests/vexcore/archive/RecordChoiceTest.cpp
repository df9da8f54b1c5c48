#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "tests/TempFolder.h"
#include "tests/vexcore/storage/TestCamera.h"
#include "vexcore/RecordRetriever.h"
#include "vexcore/Results.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/disks/LocalDisk.h"
#include "vexcore/storage/RecordWriter.h"

using namespace vexcore;

namespace {

constexpr std::int64_t Ten = 1'729'995'000;  // 2024-10-27 02:10:00, in the hour that a clock in Berlin shows twice

/// Three disks with recordings of 20 seconds each. The third one is a copy of the first one, and has its indexes twice.
class RecordChoiceTest : public testing::Test {
protected:
    RecordChoiceTest() {
        const RecordSource gate{"gate", "10.0.0.5", 3}, moved{"gate", "10.0.0.6", 3}, zero{"gate", "10.0.0.5", 0};
        record("a", gate, 0, true);
        record("b", gate, 20, true);
        record("b", gate, 0, false);
        record("a", gate, 20, false);
        record("a", moved, 100, false);
        record("b", zero, 0, false);
        std::filesystem::copy(folder_ / "a", folder_ / "copy", std::filesystem::copy_options::recursive);
        for (const RecordSource& source : {gate, moved}) {
            const RecordDay day{folder_ / "copy", sourceFolderName(source), dayName(Ten)};
            std::filesystem::copy(day.index(), day.index(IndexKind::Repaired));
        }
    }

    void record(const char* name, const RecordSource& source, int begin, bool isSummer) {
        std::filesystem::create_directories(folder_ / name);
        const auto disk = std::make_shared<LocalDisk>(folder_ / name);
        ASSERT_EQ(disk->check(), Disk::Usable);
        const std::string folder = sourceFolderName(source);
        RecordPlace place{disk, {disk->root(), folder, dayName(Ten)}, {}, 8 << 20, true, {}};
        place.head = {recordFileName(folder, Ten + begin, number_++), Ten + begin, 1, isSummer, 640, 480, 1, 3};
        ASSERT_TRUE(disk->makeFolder(place.day.folder()) && disk->clear(place.path(), place.sizeLimit));
        ASSERT_TRUE(DayIndex::of(disk, place.day)->create());
        RecordWriter writer(place);
        ASSERT_EQ(writer.open(), 0);
        TestCamera camera(Ten + begin);
        for (int i = 0; i < 20; ++i) {
            const TestCamera::Second second = camera.next();
            secondSize_ = second.packets.size();
            ASSERT_EQ(writer.write(second.bytes(), second.stretch), 0);
        }
    }

    /// Each case works on disks of its own.
    void useDisks() {
        std::filesystem::remove_all(folder_ / "used");
        std::vector<RecordDirInfo> infos;
        for (const char* name : {"a", "b", "copy"}) {
            const std::string root = folder_ / "used/" + std::to_string(++round_) + name;
            std::filesystem::create_directories(root);
            std::filesystem::copy(folder_ / name, root, std::filesystem::copy_options::recursive);
            infos.emplace_back();
            infos.back().setDiskType(1);
            infos.back().setDiskName(root.c_str());
            infos.back().setEnableFlag(true);
        }
        RecordRetriever::setRecordDirList(infos);
    }

    static std::string search(RecordQueryCondition condition) {
        std::vector<RecordQueryResult> results;
        EXPECT_EQ(RecordRetriever::query(condition, results), 0);
        std::string text;
        for (const RecordQueryResult& result : results) {
            for (const RecordTimeSegment& segment : result.getRecordTimeSegment()) {
                text += std::string(result.getDeviceIP()).back() + std::to_string(result.getCameraID()) + ":" +
                        std::to_string(segment.getRecordBeginTime() - Ten) + "-" +
                        std::to_string(segment.getRecordEndTime() - Ten) + " ";
            }
        }
        return text;
    }

    /// How many seconds are played; it ends.
    int play(const RecordInfo& camera) const {
        RecordRetriever retriever;
        if (const int result = retriever.open(camera, true); result != 0) return result;
        std::size_t size = 0;
        char piece[50'000];
        int count = 0;
        while ((count = retriever.read(piece, sizeof piece)) > 0 && size < 1000 * secondSize_) size += count;
        EXPECT_EQ(count, 0);
        return static_cast<int>(size / secondSize_);
    }

    const TempFolder folder_;
    std::size_t secondSize_ = 1;
    int number_ = 0, round_ = 0;
};

}  // namespace

TEST(CameraChoice, KnowsTheAddressesThatWereRecorded) {
    const struct {
        RecordSource recorded, wanted;
        bool isFound;
    } cases[] = {
        {{"gate", "10.0.0.9", 3}, {"gate", "10.0.0.9:8000", 3}, true},
        {{"gate", "FE80::1%eth0", 3}, {"gate", "fe80::1%eth0", 3}, true},
        {{"gate", "Front_Door.example", 3}, {"gate", "front_door.example", 3}, true},
        {{"gate_front", "door", 3}, {"gate", "door", 3}, false},
        {{"Gate", "10.0.0.9", 3}, {"gate", "10.0.0.9", 3}, false},
        {{"gate", "10.0.0.91", 3}, {"gate", "10.0.0.9", 3}, false},
    };
    for (const auto& c : cases) {
        const auto filed = parseSourceFolder(sourceFolderName(c.recorded));
        ASSERT_TRUE(filed);
        EXPECT_EQ(CameraChoice(c.wanted).contains(*filed), c.isFound) << c.wanted.deviceIp;
        EXPECT_TRUE(CameraChoice(*filed).contains(*filed));
    }
}

/// Cameras that were opened by a host's name are filed under the address that it led to then.
TEST(CameraChoice, KnowsADeviceByAHostsName) {
    const struct {
        RecordSource recorded, wanted;
        bool isFound;
    } cases[] = {
        {{"gate", "10.0.0.9", 3}, {"gate", "door.example", 3}, true},
        {{"gate", "fe80::1%gone0", 3}, {"gate", "door", 3}, true},
        {{"gate", "", 3}, {"gate", "door", 3}, true},
        {{"gate", "door", 3}, {"gate", "door", 3}, true},
        {{"gate", "back-door", 3}, {"gate", "door", 3}, false},
        {{"gate", "10.0.0.9", 4}, {"gate", "door", 3}, false},
        {{"back", "10.0.0.9", 3}, {"gate", "door", 3}, false},
        {{"back", "10.0.0.9", 3}, {"", "door", 3}, false},
        {{"gate", "10.0.0.9", 3}, {"gate", "10.0.0", 3}, false},
        {{"gate", "10.0.0.9", 3}, {"gate", "fe80--1%gone0", 3}, false},
    };
    for (const auto& c : cases) {
        const auto filed = parseSourceFolder(sourceFolderName(c.recorded));
        ASSERT_TRUE(filed);
        EXPECT_EQ(camerasOf(c.wanted).contains(*filed), c.isFound) << c.recorded.deviceIp << " " << c.wanted.deviceIp;
    }
}

TEST_F(RecordChoiceTest, IsTheSameForAllThatIsDoneWithRecordings) {
    const std::string all = "50:0-20 53:0-40 63:100-120 ";
    const struct {
        const char* what;
        const char* device;
        const char* address;
        int camera;
        std::int64_t begin, end;
        std::string found;
        int played;
        int lockResult;
        std::string locked;
        bool isDeleted;
        std::string left;
    } cases[] = {
        {"a time", "gate", "", 3, 10, 30, "53:10-30 ", 42, 0, "53:10-31 ", true, all},
        {"whole files", "gate", "", 3, 0, 20, "53:0-20 ", 40, 0, "53:0-21 ", true, "50:0-20 53:20-40 63:100-120 "},
        {"an open end", "gate", "", 3, 10, -Ten, "53:10-40 63:100-120 ", 90, 0, "53:10-40 63:100-120 ", false, all},
        {"one address", "gate", "10.0.0.6", 3, 0, 500, "63:100-120 ", 20, 0, "63:100-120 ", true, "50:0-20 53:0-40 "},
        {"another address", "gate", "10.0.0.7", 3, 0, 500, "", Result::RecordNoDeviceList, Result::RecordNoData, "",
         true, all},
        {"an unknown camera", "door", "", 3, 0, 500, "", Result::RecordNoDeviceList, Result::RecordNoData, "", true,
         all},
        {"a time without recordings", "gate", "", 3, 50, 90, "", Result::RecordNoData, Result::RecordNoData, "", true,
         all},
        {"an end before the begin", "gate", "", 3, 30, 10, "", Result::RecordNoData, Result::RecordNoData, "", true,
         all},
        // 0 is any camera but for playing, which takes one.
        {"all cameras of a device", "gate", "", 0, 10, 15, "50:10-15 53:10-15 ", 6, 0, "50:10-16 53:10-16 ", true, all},
        {"anybody", "", "", 0, 0, 500, all, Result::InvalidDevice, 0, all, true, ""},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        useDisks();
        RecordInfo info(test.device, test.address, test.camera);
        info.setRecordBeginTime(Ten + test.begin);
        info.setRecordEndTime(Ten + test.end);
        RecordQueryCondition wanted;
        wanted.setDeviceId(test.device);
        wanted.setDeviceIP(test.address);
        wanted.setCameraId(test.camera);
        wanted.setRecordBeginTime(Ten + test.begin);
        wanted.setRecordEndTime(Ten + test.end);
        RecordQueryCondition locked;
        locked.setLockFlag(true);

        EXPECT_EQ(search(wanted), test.found);
        EXPECT_EQ(play(info), test.played);
        EXPECT_EQ(RecordRetriever::lockRecord(info), test.lockResult);
        EXPECT_EQ(search(locked), test.locked);
        EXPECT_EQ(RecordRetriever::unlockRecord(info), 0);
        EXPECT_EQ(search(locked), "");
        RecordRetriever::lockRecord(info);
        EXPECT_EQ(RecordRetriever::deleteRecord(info), test.isDeleted);
        RecordRetriever::unlockRecord(info);
        EXPECT_EQ(search({}), test.left);
    }
}
