#include "vexcore/Results.h"
#include "vexcore/playback/RecordSearch.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/Settings.h"
#include "tests/vexcore/storage/RecordTree.h"
#include "vexcore/archive/IndexWriter.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/playback/RecordPlayback.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"dev_1", "10.0.0.5", 3}, Other{"dev_1", "10.0.0.5", 4};

class RecordSearchTest : public RecordTree {
protected:
    void TearDown() override {}  // there are indexes only

    /// A file whose stretches last from one second after Noon to another; marks: "a" alarm, "l" locked.
    struct Piece {
        int begin, end;
        const char* marks = "";
    };
    void record(const std::vector<Piece>& pieces, int encoderType = 1) {
        RecordPlace next = place(Noon + pieces[0].begin, number_++);
        next.head.stream.encoderType = encoderType;
        ASSERT_TRUE(disk_->makeFolder(next.day.folder()));
        const auto index = DayIndex::of(disk_, next.day);
        ASSERT_TRUE(index->create());
        IndexWriter writer(index);
        ASSERT_TRUE(writer.begin(next.head));
        for (const Piece& piece : pieces) {
            for (int second = piece.begin; second < piece.end; ++second) {
                RecordStretch stretch{Noon + second, 1, 1880, true, true, *piece.marks == 'l', {}};
                if (*piece.marks == 'a') stretch.alarms.add(1, 2);
                ASSERT_TRUE(writer.add(stretch));
            }
        }
        ASSERT_TRUE(writer.finishItem() && writer.closeBlock());
    }
    std::string search(RecordQuery query) {
        std::vector<RecordFindings> found;
        EXPECT_EQ(searchRecords({disk_}, query, found), 0);
        std::string text;
        for (const auto& findings : found) {
            for (const RecordSegment& s : findings.segments) {
                text += std::to_string(s.begin - Noon) + "-" + std::to_string(s.end - Noon) +
                        (s.isAlarm    ? "a"
                         : s.isLocked ? "l"
                                      : "") +
                        " ";
            }
        }
        return text;
    }
    int number_ = 0;
};

}  // namespace

TEST_F(RecordSearchTest, JoinsWhatBelongsTogether) {
    record({{0, 300}, {303, 600}, {605, 700}});
    record({{700, 800}}, 2);  // another encoder
    record({{1000, 1060, "a"}, {1060, 1070}, {1072, 1100, "a"}, {1100, 1130}, {1130, 1140, "l"}});
    const std::string all = "0-600 605-700 700-800 1000-1100a 1100-1130 1130-1140l ";
    EXPECT_EQ(search({}), all);
    EXPECT_EQ(search({.precision = 5}), "0-700 700-800 1000-1100a 1100-1130 1130-1140l ");
    EXPECT_EQ(search({.onlyAlarms = true}), "1000-1060a 1072-1100a ");
    EXPECT_EQ(search({.onlyAlarms = true, .alarms = {{1, 3}}}), "");
    EXPECT_EQ(search({.onlyLocked = true}), "1130-1140l ");
    EXPECT_EQ(search({.time = {Noon + 600, Noon + 650}}), "605-650 ");
    EXPECT_EQ(search({.time = {Noon + 20, Noon + 30}}), "20-30 ");
    EXPECT_EQ(search({.cameras = Gate}), all);
    EXPECT_EQ(search({.cameras = Other}), "");
    EXPECT_EQ(search({.precision = 100'000}), "-43200-43199 ");
    std::vector<RecordFindings> found;
    EXPECT_EQ(searchRecords({}, {}, found), Result::RecordNoRoot);
    const auto missing = std::make_shared<LocalDisk>(folder_ / "missing");
    EXPECT_EQ(missing->check(), Disk::Failed);
    EXPECT_EQ(searchRecords({missing}, {}, found), Result::RecordDiskUnknown);
    EXPECT_EQ(searchRecords({missing, disk_}, {}, found), 0);
}

/// As where a camera's line breaks again and again.
TEST_F(RecordSearchTest, EndsAnAlarmThoughWhatFollowsHasGaps) {
    record({{0, 30, "a"}, {30, 45}, {51, 66}, {72, 87}, {93, 108}});
    EXPECT_EQ(search({.precision = 30}), "0-45a 51-108 ");
}

TEST_F(RecordSearchTest, DividesWhatIsTooLong) {
    record({{0, 200}});
    record({{200, 250}});
    record({{300, 340}, {342, 400}});
    EXPECT_EQ(search({.interval = 60}), "0-70 70-140 140-210 210-250 300-370 370-400 ");
    EXPECT_EQ(search({.interval = 1000}), "0-250 300-400 ");
}

TEST_F(RecordSearchTest, KnowsCamerasDaysAndLimits) {
    record({{0, 300}});
    record({{86'400, 86'500}});
    std::int64_t first = 0, last = 0;
    EXPECT_EQ(searchLimits({disk_}, Gate, first, last), 0);
    EXPECT_EQ(first, Noon);
    EXPECT_EQ(last, Noon + 86'500);
    EXPECT_EQ(searchLimits({disk_}, Other, first, last), Result::RecordQueryFailed);
    record({{400, 500}});
    RecordCounts counts;
    EXPECT_EQ(countRecords({disk_}, Other, counts), 0);
    EXPECT_EQ(counts.files, 0);
    EXPECT_EQ(countRecords({disk_}, Gate, counts), 0);
    EXPECT_EQ(counts.files, 3);
    EXPECT_EQ(counts.days, (std::set<std::string>{"2024-01-01", "2024-01-02"}));
    std::vector<RecordSource> cameras;
    EXPECT_EQ(searchCameras({disk_}, "20240101", cameras), Result::RecordInvalidDate);
    EXPECT_EQ(searchCameras({disk_}, "2024-01-01", cameras), 0);
    EXPECT_TRUE(cameras.empty());  // an index alone is no recording
    std::vector<std::pair<RecordSource, std::int64_t>> history;
    EXPECT_EQ(searchHistory({disk_}, history), 0);
    ASSERT_EQ(history.size(), 1);
    EXPECT_EQ(history[0].second, Noon + 43'200);
}

/// As where the recorder is another user, whose folders nobody else may read. Here a pipe stands in place of an index.
TEST_F(RecordSearchTest, SaysNotThatThereIsNothingWhereItCannotLook) {
    record({{0, 60}});
    const std::string index = place(Noon).day.index();
    std::filesystem::remove(index);
    ASSERT_EQ(mkfifo(index.c_str(), 0644), 0);
    std::vector<RecordFindings> found;
    EXPECT_EQ(searchRecords({disk_}, {.cameras = Gate, .time = {Noon, Noon + 600}}, found),
              Result::RecordIndexOpenFailed);
    EXPECT_EQ(RecordPlayback().open({disk_}, Gate, {Noon}), Result::RecordIndexOpenFailed);
    EXPECT_EQ(searchRecords({disk_}, {.cameras = Gate, .time = {0, Noon - 86'400}}, found), 0);
    EXPECT_EQ(searchRecords({disk_}, {.cameras = Other}, found), 0);
    std::filesystem::remove(index);
    std::ofstream(index) << std::string(DayIndex::FreshLength, 'x');
    EXPECT_EQ(searchRecords({disk_}, {.cameras = Gate}, found), Result::RecordIndexOpenFailed) << "it is damaged";
    const auto missing = std::make_shared<LocalDisk>(folder_ / "missing");
    missing->check();
    EXPECT_EQ(searchRecords({missing, disk_}, {.cameras = Other}, found), Result::RecordNoDeviceList);
}

TEST_F(RecordSearchTest, WaitsForAShareThatIsJustMounted) {
    struct Share : LocalDisk {
        using LocalDisk::LocalDisk;
        State check() override {
            std::filesystem::rename(root() + "/away", root() + "/record");
            return LocalDisk::check();
        }
    };
    record({{0, 60}});
    std::filesystem::rename(folder_ / "record", folder_ / "away");
    std::vector<RecordFindings> found;
    EXPECT_EQ(searchRecords({std::make_shared<Share>(folder_ / "")}, {}, found), 0);
    EXPECT_EQ(found.size(), 1);
}

/// Whoever searches as soon as he has begun is ahead of the thread that looks after the disk.
TEST_F(RecordSearchTest, KnowsFromTheStartOnThatADiskIsMissing) {
    quenor::Settings::instance().programFolder = folder_.path();
    std::ofstream(folder_ / "recorddisks.txt") << folder_ / ""
                                               << "\t" << folder_ / ""
                                               << "\n";
    const auto justNamed = [this] { return std::make_shared<LocalDisk>(folder_ / ""); };
    std::vector<RecordFindings> found;
    EXPECT_EQ(searchRecords({justNamed(), disk_}, {}, found), Result::RecordNoDeviceList);
    EXPECT_EQ(setRecordsLocked({justNamed(), disk_}, Gate, {Noon}, true), Result::RecordNoDayList);
}

/// Anybody may have written what lies on a disk that is plugged in. If each file were compared with each other one,
/// this would take hours.
TEST_F(RecordSearchTest, IsNotHeldUpByIndexesFullOfFilesThatLookAlike) {
    constexpr std::size_t length = 4 << 20;
    const RecordDay day = place(Noon).day;
    ASSERT_TRUE(disk_->makeFolder(day.folder()));
    for (const IndexKind kind : AllIndexes) {
        IndexItem item;
        item.duration = kind == IndexKind::Main ? 2 : 1;  // so that no copy holds all of another file
        item.size = PacketSize;
        std::string index;
        for (int number = 0; index.size() < length; ++number) {
            const std::string name = std::to_string(static_cast<int>(kind)) + "-" + std::to_string(number);
            index += encodeIndexHead({name, Noon}) + encodeIndexItem(item, 0, false);
        }
        std::ofstream(day.index(kind), std::ios::binary) << index;
    }
    EXPECT_EQ(search({}), "0-2 ");
}

TEST_F(RecordSearchTest, ListsADiskAsOftenForOneCameraAsForMany) {
    struct CountingDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
            lists += folder.ends_with("/record") ? 1 : 0;
            return LocalDisk::list(folder, entries);
        }
        int lists = 0;
    };
    const auto disk = std::make_shared<CountingDisk>(folder_ / "");
    const auto countLists = [&](int cameras) {
        for (int camera = 1; camera <= cameras; ++camera) {
            const RecordDay day{disk->root(), sourceFolderName({"dev_1", "10.0.0.5", camera}), dayName(Noon)};
            EXPECT_TRUE(disk->makeFolder(day.folder()));
        }
        const int before = disk->lists;
        std::vector<RecordFindings> found;
        EXPECT_EQ(searchRecords({disk}, {}, found), 0);
        EXPECT_EQ(found.size(), cameras);
        return disk->lists - before;
    };
    const int forOne = countLists(1);
    EXPECT_EQ(countLists(5), forOne);
}
