#include "vexcore/playback/RecordPlayback.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/playback/RecordSearch.h"

using namespace vexcore;

namespace {

const RecordSource Gate{"gate_1", "10.0.0.5", 3};
constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

int playToEnd(RecordPlayback& playback, std::string* played = nullptr) {
    std::vector<char> piece(100'000);
    int count;
    while ((count = playback.read(piece.data(), static_cast<int>(piece.size()))) > 0) {
        if (played != nullptr) played->append(piece.data(), count);
    }
    return count;
}

}  // namespace

TEST(RecordPlayback, WaitsForWhatAnotherProgramRecords) {
    const TempFolder folder;
    int progress[2];
    ASSERT_EQ(pipe(progress), 0);
    const std::int64_t begin = quenor::Clock::localWall() / quenor::Second;
    const pid_t other = fork();
    if (other == 0) {
        TestRecorder recorder({folder / ""}, 20, {Gate});
        recorder.camera.setTime(begin);
        const char result = recorder.record(30) == 0 ? 'y' : 'n';
        if (write(progress[1], &result, 1) == 1) pause();
        _exit(1);
    }
    char result = 0;
    ASSERT_EQ(read(progress[0], &result, 1), 1);
    ASSERT_EQ(result, 'y');
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    ASSERT_EQ(disk->check(), Disk::Usable);
    RecordPlayback playback;
    ASSERT_EQ(playback.open({disk}, Gate, {begin}), 0);
    EXPECT_EQ(playToEnd(playback), -9);
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
    quenor::ClockShift clock;
    clock.advance(31'000'000);
    EXPECT_EQ(playToEnd(playback), 0);
}

/// It looks through one disk after the other, and the recording may pass it.
TEST(RecordPlayback, MissesNoRecordingThatGoesOnOnAnotherDisk) {
    /// Does something when an index is looked for the second time.
    class Between : public LocalDisk {
    public:
        using LocalDisk::LocalDisk;
        Presence presenceOf(const std::string& path, quenor::FileState& state) override {
            if (path == index && ++looks == 2) act();
            return LocalDisk::presenceOf(path, state);
        }
        std::string index;
        std::function<void()> act = [] {};
        int looks = 0;
    };
    const TempFolder folder;
    for (const char* name : {"a", "b", "between"}) std::filesystem::create_directories(folder / name);
    TestRecorder recorder({folder / "a", folder / "b"}, 20, {Gate});
    recorder.camera.setTime(Noon);
    ASSERT_EQ(recorder.record(5), 0);
    const auto between = std::make_shared<Between>(folder / "between");
    const RecordDay day{between->root(), sourceFolderName(Gate), dayName(Noon)};
    std::filesystem::create_directories(day.folder());
    between->index = day.index();
    const bool isOnFirst = DayIndex::of(recorder.disks[0], {folder / "a", day.source, day.day})->isGrowing();
    RecordPlayback playback;
    ASSERT_EQ(playback.open({recorder.disks[isOnFirst], between, recorder.disks[!isOnFirst]}, Gate, {Noon}), 0);
    ASSERT_EQ(playToEnd(playback), -9);
    between->looks = 0;
    between->act = [&] { EXPECT_EQ(recorder.record(10), 0); };
    std::vector<char> piece(100'000);
    EXPECT_GT(playback.read(piece.data(), int(piece.size())), 0);
    EXPECT_EQ(playToEnd(playback), -9);
}

TEST(RecordPlayback, FollowsTheRecordingWhenItsDiskIsPulledOut) {
    const TempFolder folder;
    for (const char* name : {"a", "b"}) std::filesystem::create_directories(folder / name);
    TestRecorder recorder({folder / "a", folder / "b"}, 20, {Gate});
    recorder.camera.setTime(Noon);
    ASSERT_EQ(recorder.record(5), 0);
    RecordPlayback playback;
    ASSERT_EQ(playback.open(recorder.disks, Gate, {Noon}), 0);
    ASSERT_EQ(playToEnd(playback), -9);
    const quenor::DiskFault gone(playback.root(), quenor::DiskFault::Gone);
    for (const auto& disk : recorder.disks) disk->check();
    recorder.storage.close();
    EXPECT_EQ(playToEnd(playback), -9) << "it goes on on the other one in a moment";
    ASSERT_EQ(recorder.storage.open(Gate, false), 0);
    ASSERT_EQ(recorder.record(5), 0);
    std::vector<char> piece(100'000);
    EXPECT_GT(playback.read(piece.data(), static_cast<int>(piece.size())), 0);
    recorder.storage.close();
    EXPECT_EQ(playToEnd(playback), 0);
}

TEST(RecordPlayback, FindsNoFileAgainThatIsGone) {
    const TempFolder folder;
    TestRecorder recorder({folder / ""}, 20, {Gate});
    recorder.camera.setTime(Noon);
    ASSERT_EQ(recorder.record(50), 0);
    recorder.storage.close();
    const auto segments = [&] {
        std::vector<RecordFindings> found;
        EXPECT_EQ(searchRecords(recorder.disks, {}, found), 0);
        return found.at(0).segments;
    };
    ASSERT_EQ(segments().size(), 1);
    const RecordDay day{folder / "", sourceFolderName(Gate), "2024-01-01"};
    const auto entries = DayIndex::of(recorder.disks[0], day)->read();
    ASSERT_GE(entries->size(), 3);
    std::filesystem::remove(day.file(entries->at(1).head.fileName));
    RecordPlayback playback;
    ASSERT_EQ(playback.open(recorder.disks, Gate, {Noon}), 0);
    EXPECT_EQ(playToEnd(playback), 0);
    ASSERT_EQ(segments().size(), 2);
    EXPECT_EQ(segments()[0].end, entries->at(1).head.beginTime);
    EXPECT_EQ(segments()[1].begin, entries->at(2).head.beginTime);
}

TEST(RecordPlayback, LetsTheRecordingGoOnInTheFileThatItFollows) {
    const TempFolder folder;
    TestRecorder recorder({folder / ""}, 20, {Gate});
    recorder.camera.setTime(Noon);
    RecordPlayback playback;
    std::string played;
    for (int alarm = 0; alarm < 4; ++alarm) {
        ASSERT_EQ(recorder.storage.open(Gate, false), 0);
        ASSERT_EQ(recorder.record(2), 0);
        ASSERT_TRUE(alarm > 0 || playback.open(recorder.disks, Gate, {Noon}) == 0);
        recorder.storage.close();
        EXPECT_EQ(playToEnd(playback, &played), 0);
    }
    EXPECT_EQ(played, recorder.recorded);
    ASSERT_EQ(playback.locatePreviousKey(), 0);
    played.clear();
    EXPECT_EQ(playToEnd(playback, &played), 0);
    EXPECT_TRUE(!played.empty() && recorder.recorded.ends_with(played));
    const RecordDay day{folder / "", sourceFolderName(Gate), "2024-01-01"};
    EXPECT_EQ(DayIndex::of(recorder.disks[0], day)->read()->size(), 1);
}

TEST(RecordPlayback, PlaysOnceWhatTwoFilesHold) {
    using Seconds = std::vector<TestCamera::Second>;
    TestCamera camera(Noon), other(Noon + 2);
    const Seconds seconds{camera.next(), camera.next(), camera.next(), camera.next()};
    const TestCamera::Second lookalike = other.next();  // as large, in the same second
    const struct {
        const char* what;
        std::vector<Seconds> files;
        std::size_t played;
    } cases[] = {
        {"a disk that hung has the next file's begin",
         {{seconds[0], seconds[1], seconds[2]}, {seconds[2], seconds[3]}},
         4},
        {"that and nothing else", {{seconds[2]}, {seconds[2], seconds[3]}}, 2},
        {"the same behind the other file", {{seconds[2], seconds[3]}, {seconds[2]}}, 2},
        {"nothing else in both", {{seconds[2]}, {seconds[2]}}, 1},
        {"other pictures of that second", {{seconds[0], seconds[1], lookalike}, {seconds[2], seconds[3]}}, 5},
    };
    for (const auto& c : cases) {
        const TempFolder folder;
        Disks disks;
        for (const Seconds& file : c.files) {
            const std::string root = folder / std::to_string(disks.size());
            std::filesystem::create_directories(root);
            disks.push_back(std::make_shared<LocalDisk>(root));
            const std::int64_t begin = file[0].stretch.time;
            const std::string source = sourceFolderName(Gate);
            RecordPlace place{disks.back(), {root, source, dayName(begin)}, {}, 8 << 20, true, {}};
            place.head.fileName = recordFileName(source, begin, static_cast<int>(disks.size()));
            place.head.beginTime = begin;
            ASSERT_TRUE(disks.back()->check() == Disk::Usable && disks.back()->makeFolder(place.day.folder()));
            ASSERT_TRUE(disks.back()->clear(place.path(), 0) && DayIndex::of(place.disk, place.day)->create());
            RecordWriter writer(place);
            ASSERT_EQ(writer.open(), 0);
            for (const auto& second : file) ASSERT_EQ(writer.write(second.bytes(), second.stretch), 0);
        }
        EXPECT_EQ(play(disks, Gate, {Noon}).size(), c.played * lookalike.packets.size()) << c.what;
    }
}
