#include "vexcore/playback/RecordPlayback.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/disks/PlainDisk.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/Results.h"
#include "vexcore/playback/RecordKeeping.h"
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

using Seconds = std::vector<TestCamera::Second>;

/// Adds a file to what a disk has.
void recordFile(const std::shared_ptr<Disk>& disk, int number, const Seconds& seconds, bool isSummer = false,
                IndexKind kind = IndexKind::Main) {
    const std::int64_t begin = seconds[0].stretch.time;
    const std::string source = sourceFolderName(Gate);
    RecordPlace place{disk, {disk->root(), source, dayName(begin)}, {}, 8 << 20, true, {}};
    place.head.fileName = recordFileName(source, begin, number);
    place.head.beginTime = begin;
    place.head.daylightSaving = isSummer;
    place.index = kind;
    ASSERT_TRUE(disk->check() == Disk::Usable && disk->makeFolder(place.day.folder()));
    ASSERT_TRUE(disk->clear(place.path(), place.sizeLimit) && DayIndex::of(disk, place.day, kind)->create());
    RecordWriter writer(place);
    ASSERT_EQ(writer.open(), 0);
    for (const auto& second : seconds) ASSERT_EQ(writer.write(second.bytes(), second.stretch), 0);
}

std::string packetsOf(const Seconds& seconds) {
    std::string packets;
    for (const auto& second : seconds) packets += second.packets;
    return packets;
}

/// Two files with a key picture every eight seconds: the second one begins after six, without one.
Seconds recordRareKeys(const std::shared_ptr<Disk>& disk, int length = 12) {
    TestCamera camera(Noon);
    Seconds seconds;
    for (int i = 0; i < length; ++i) {
        seconds.push_back(camera.next());
        seconds.back().stretch.isKey = i % 8 == 0;
    }
    recordFile(disk, 0, {seconds.begin(), seconds.begin() + 6});
    recordFile(disk, 1, {seconds.begin() + 6, seconds.end()});
    return seconds;
}

/// What a camera sends for so many seconds at noon, and again a minute later.
Seconds sendForTwoAlarms(int length, int keyInterval) {
    TestCamera camera(Noon);
    Seconds seconds;
    for (const int begin : {0, 60}) {
        camera.setTime(Noon + begin);
        for (int i = 0; i < length; ++i) {
            seconds.push_back(camera.next());
            seconds.back().stretch.isKey = i % keyInterval == 0;
        }
    }
    return seconds;
}

/// The result of both. Where it is 0, all is there.
int searchAndPlay(const std::shared_ptr<Disk>& disk, const Seconds& all) {
    std::vector<RecordFindings> found;
    const int result = searchRecords({disk}, {}, found);
    RecordPlayback playback;
    EXPECT_EQ(playback.open({disk}, Gate, {Noon}), result);
    if (result != 0) return result;
    std::string played;
    EXPECT_EQ(playToEnd(playback, &played), 0);
    EXPECT_TRUE(played == packetsOf(all) && found.size() == 1 && found[0].segments.size() == 1);
    return result;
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

/// To read an index may take seconds, as of a disk that has to start first.
TEST(RecordPlayback, ShowsTheEndOfAFileThoughTheNextOneBeginsWhileADayIsRead) {
    for (const bool isOpen : {true, false}) {
        const TempFolder folder;
        for (const char* name : {"a", "b"}) std::filesystem::create_directories(folder / name);
        TestRecorder recorder({folder / "a", folder / "b"}, 20, {Gate});
        recorder.camera.setTime(Noon);
        ASSERT_EQ(recorder.record(5), 0);
        const std::string day = "/record/" + sourceFolderName(Gate) + "/" + dayName(Noon);
        const bool isOnFirst = std::filesystem::exists(folder / "a" + day);
        std::filesystem::create_directories(folder / (isOnFirst ? "b" : "a") + day);
        RecordPlayback playback;
        std::string played;
        const auto open = [&] {
            return playback.open({recorder.disks[!isOnFirst], recorder.disks[isOnFirst]}, Gate, {Noon});
        };
        if (isOpen) {
            ASSERT_EQ(open(), 0);
            ASSERT_EQ(playToEnd(playback, &played), -9);
        }
        // When the present file's index was read, and the other disk's wasn't yet.
        recorder.busyDisks[!isOnFirst]->onLookingFor(".bakindex", [&] { EXPECT_EQ(recorder.record(10), 0); });
        if (!isOpen) {
            ASSERT_EQ(open(), 0);
        }
        EXPECT_EQ(playToEnd(playback, &played), -9);
        EXPECT_TRUE(recorder.busyDisks[!isOnFirst]->awaitOther());
        recorder.storage.close();
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_TRUE(played == recorder.recorded) << isOpen;
    }
}

TEST(RecordPlayback, ShowsTheLastSecondOfARecordingThatJustEnds) {
    const TempFolder folder;
    TestRecorder recorder({folder / ""}, 20, {Gate});
    recorder.camera.setTime(Noon);
    ASSERT_EQ(recorder.record(5), 0);
    RecordPlayback playback;
    std::string played;
    ASSERT_EQ(playback.open(recorder.disks, Gate, {Noon}), 0);
    ASSERT_EQ(playToEnd(playback, &played), -9);
    // When its index was just read.
    recorder.busyDisks[0]->onLookingFor(".bakindex", [&] { recorder.storage.close(); });
    if (playToEnd(playback, &played) == -9) {
        EXPECT_EQ(playToEnd(playback, &played), 0);
    }
    EXPECT_TRUE(recorder.busyDisks[0]->awaitOther());
    EXPECT_TRUE(played == recorder.recorded);
}

/// A camera may have years of them, on disks that are slow to answer.
TEST(RecordPlayback, ReadsNoLaterDayBeforeItIsPlayed) {
    class Counting : public LocalDisk {
    public:
        using LocalDisk::LocalDisk;
        std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
            if (path.ends_with("index")) ++read[path.substr(0, path.rfind('/'))];
            return LocalDisk::open(path, use);
        }
        std::map<std::string, int> read;
    };
    const TempFolder folder;
    const auto disk = std::make_shared<Counting>(folder / "");
    TestCamera camera(Noon);
    Seconds all;
    for (int day = 0; day < 4; ++day) {
        camera.setTime(Noon + day * quenor::SecondsPerDay);
        for (int file = 0; file < 3; ++file) {
            const Seconds seconds{camera.next(), camera.next()};
            recordFile(disk, file, seconds);
            all.insert(all.end(), seconds.begin(), seconds.end());
        }
    }
    const auto readsOf = [&](int day) {
        return disk->read[folder / "record/" + sourceFolderName(Gate) + "/" + dayName(Noon + day * 86400)];
    };
    RecordPlayback playback;
    ASSERT_EQ(playback.open({disk}, Gate, {Noon}), 0);
    disk->read.clear();
    std::string played;
    std::vector<char> piece(100'000);
    while (played.size() < packetsOf({all.begin(), all.begin() + 8}).size()) {
        const int count = playback.read(piece.data(), int(piece.size()));
        ASSERT_GT(count, 0);
        played.append(piece.data(), count);
    }
    EXPECT_GT(readsOf(1), 0);
    EXPECT_EQ(readsOf(2) + readsOf(3), 0);
    EXPECT_EQ(playToEnd(playback, &played), 0);
    EXPECT_EQ(played.size(), packetsOf(all).size());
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

/// What a camera sent from noon on, in five files.
struct FiveFiles {
    FiveFiles() {
        recorder.camera.setTime(Noon);
        EXPECT_EQ(recorder.record(50), 0);
        recorder.storage.close();
        entries = readIndex();
        EXPECT_EQ(entries->size(), 5);
    }
    std::shared_ptr<const DayIndex::Entries> readIndex() const { return DayIndex::of(recorder.disks[0], day)->read(); }
    std::string path(int number) const { return day.file(entries->at(number).head.fileName); }

    const TempFolder folder;
    TestRecorder recorder{{folder / ""}, 20, {Gate}};
    const RecordDay day{folder / "", sourceFolderName(Gate), "2024-01-01"};
    std::shared_ptr<const DayIndex::Entries> entries;
};

TEST(RecordPlayback, FindsNoFileAgainThatIsGone) {
    const FiveFiles files;
    const auto segments = [&] {
        std::vector<RecordFindings> found;
        EXPECT_EQ(searchRecords(files.recorder.disks, {}, found), 0);
        return found.at(0).segments;
    };
    ASSERT_EQ(segments().size(), 1);
    std::filesystem::remove(files.path(1));
    RecordPlayback playback;
    ASSERT_EQ(playback.open(files.recorder.disks, Gate, {Noon}), 0);
    EXPECT_EQ(playToEnd(playback), 0);
    ASSERT_EQ(segments().size(), 2);
    EXPECT_EQ(segments()[0].end, files.entries->at(1).head.beginTime);
    EXPECT_EQ(segments()[1].begin, files.entries->at(2).head.beginTime);
}

/// Whoever saves evidence has to know, once. A pipe stands for a file that may not be read.
TEST(RecordPlayback, TellsOfAFileThatItCannotOpenAndGoesOn) {
    for (const int closed : {0, 1, 4}) {
        const FiveFiles files;
        std::filesystem::remove(files.path(closed));
        ASSERT_EQ(mkfifo(files.path(closed).c_str(), 0644), 0);
        RecordPlayback playback;
        ASSERT_EQ(playback.open(files.recorder.disks, Gate, {Noon}), 0);
        EXPECT_EQ(playToEnd(playback), Result::RecordOpenFailed) << closed;
        EXPECT_EQ(playToEnd(playback), 0) << closed;
        if (closed < 4) continue;
        EXPECT_EQ(playback.locatePreviousKey(files.entries->at(4).head.beginTime + 3), 0);
        EXPECT_EQ(playToEnd(playback), Result::RecordOpenFailed) << "behind the last one that can be played";
    }
}

TEST(RecordPlayback, TellsOnTheWayBackThatNothingCanBeOpenedAnyMore) {
    const FiveFiles files;
    RecordPlayback playback;
    ASSERT_EQ(playback.open(files.recorder.disks, Gate, {Noon}), 0);
    ASSERT_EQ(playback.locateTime(files.entries->at(2).head.beginTime), 0);
    for (int i = 0; i < 5; ++i) {
        std::filesystem::remove(files.path(i));
        ASSERT_EQ(mkfifo(files.path(i).c_str(), 0644), 0);
    }
    EXPECT_EQ(playback.locatePreviousKey(Noon + 5), Result::RecordOpenFailed) << "that is no begin";
}

/// Desktops mount a disk at a place that goes with it.
TEST(RecordPlayback, TellsThatADiskHasGoneWithItsPlace) {
    const std::int64_t midnight = Noon + quenor::SecondsPerDay / 2;
    for (const std::int64_t begin : {Noon, midnight - 5}) {  // another file follows, or another day
        const TempFolder folder;
        std::filesystem::create_directory(folder / "disk");
        {
            TestRecorder recorder({folder / "disk"}, 20, {Gate});
            recorder.camera.setTime(begin);
            ASSERT_EQ(recorder.record(20), 0);
        }
        const auto disk = std::make_shared<LocalDisk>(folder / "disk");
        ASSERT_EQ(disk->check(), Disk::Usable);
        RecordPlayback playback;
        ASSERT_EQ(playback.open({disk}, Gate, {begin}), 0);
        std::filesystem::rename(folder / "disk", folder / "gone");
        EXPECT_EQ(playToEnd(playback), Result::RecordOpenFailed) << begin - Noon;
        EXPECT_EQ(playToEnd(playback), 0) << begin - Noon;
    }
}

/// The original goes while somebody plays what of it has come to a server so far.
TEST(RecordPlayback, GoesOnInACopyThatHasArrivedMeanwhile) {
    const TempFolder folder;
    std::filesystem::create_directories(folder / "backup");
    const auto backup = std::make_shared<BusyDisk>(folder / "backup/");
    TestCamera camera(Noon);
    Seconds seconds;
    for (int i = 0; i < 12; ++i) seconds.push_back(camera.next());
    recordFile(backup, 0, seconds);
    const std::string source = sourceFolderName(Gate), name = recordFileName(source, Noon);
    const std::string day = folder / "home/record/" + source + "/2024-01-01";
    std::filesystem::create_directories(day);
    std::ofstream(day + "/" + name, std::ios::binary) << packetsOf({seconds.begin(), seconds.begin() + 2});
    backup->onOpening(".ts", FileUse::Read, [&] {
        std::ofstream(day + "/" + name, std::ios::binary) << packetsOf(seconds);
        std::filesystem::remove_all(folder / "backup/record/" + source);
    });
    RecordPlayback playback;
    std::string played;
    ASSERT_EQ(playback.open({std::make_shared<PlainDisk>(folder / "home/"), backup}, Gate, {Noon}), 0);
    EXPECT_EQ(playToEnd(playback, &played), 0);
    EXPECT_TRUE(played == packetsOf(seconds)) << played.size() << " of " << packetsOf(seconds).size();
}

/// A share lists a folder as it was up to a minute ago.
TEST(RecordPlayback, ForgetsNoFileThatAListDoesNotHaveYet) {
    struct Share : LocalDisk {
        using LocalDisk::LocalDisk;
        bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
            const bool done = LocalDisk::list(folder, entries);
            std::erase_if(entries, [this](const auto& entry) { return entry.name == newest; });
            return done;
        }
        std::string newest;
    };
    const FiveFiles files;
    std::filesystem::remove(files.path(0));
    const auto share = std::make_shared<Share>(files.folder / "");
    ASSERT_EQ(share->check(), Disk::Usable);
    share->newest = files.entries->back().head.fileName;
    RecordPlayback playback;
    ASSERT_EQ(playback.open({share}, Gate, {Noon}), 0);
    EXPECT_EQ(playToEnd(playback), 0);
    EXPECT_EQ(files.readIndex()->size(), files.entries->size() - 1);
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
    TestCamera camera(Noon), other(Noon + 2);
    const Seconds seconds{camera.next(), camera.next(), camera.next(), camera.next()};
    const TestCamera::Second lookalike = other.next();  // as large, in the same second
    TestCamera::Second joined = seconds[2];             // to what was recorded just before, as one part
    joined.stretch.isKey = false;
    const struct {
        const char* what;
        std::vector<Seconds> files;
        std::size_t played;
        bool isFull = false;
        std::size_t withoutKey = 0;
    } cases[] = {
        {"a disk that hung has the next file's begin",
         {{seconds[0], seconds[1], seconds[2]}, {seconds[2], seconds[3]}},
         4},
        {"a file that is full by it", {{seconds[0], seconds[1], seconds[2]}, {seconds[2], seconds[3]}}, 4, true},
        {"the same in one part with the second before",
         {{seconds[0], seconds[1], joined}, {joined, seconds[3]}},
         4,
         true,
         1},
        {"that and nothing else", {{seconds[2]}, {seconds[2], seconds[3]}}, 2},
        {"the same behind the other file", {{seconds[2], seconds[3]}, {seconds[2]}}, 2},
        {"nothing else in both", {{seconds[2]}, {seconds[2]}}, 1},
        {"another one, too, in between",
         {{seconds[0], seconds[1], seconds[2]}, {seconds[0]}, {seconds[2], seconds[3]}},
         4},
        {"other pictures of that second", {{seconds[0], seconds[1], lookalike}, {seconds[2], seconds[3]}}, 5},
    };
    for (const auto& c : cases) {
        const TempFolder folder;
        Disks disks;
        for (const Seconds& file : c.files) {
            const std::string root = folder / std::to_string(disks.size());
            std::filesystem::create_directories(root);
            disks.push_back(std::make_shared<LocalDisk>(root));
            recordFile(disks.back(), static_cast<int>(disks.size()), file);
            if (!c.isFull) continue;
            const RecordDay day{root, sourceFolderName(Gate), dayName(Noon)};
            const std::string name = recordFileName(day.source, file[0].stretch.time, static_cast<int>(disks.size()));
            std::filesystem::resize_file(day.file(name), packetsOf(file).size());
        }
        SCOPED_TRACE(c.what);
        RecordPlayback playback;
        std::string played;
        ASSERT_EQ(playback.open(disks, Gate, {Noon}), 0);
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_EQ(played.size(), c.played * lookalike.packets.size());
        std::size_t back = 0;
        while (playback.locatePreviousKey() == 0) ++back;
        EXPECT_EQ(back, c.played - c.withoutKey);
    }
}

/// A key picture in high definition takes many reads, and whoever waits for its end reads some of what follows it.
TEST(RecordPlayback, GoesBackPictureByPictureWhateverTheyTake) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    constexpr std::int64_t midnight = Noon + quenor::SecondsPerDay / 2;
    TestCamera camera(midnight - 4, 20'000);
    Seconds all;
    for (const auto& [time, length] : {std::pair{-4, 2}, {-2, 2}, {0, 3}, {100, 1}, {103, 2}}) {
        camera.setTime(midnight + time);
        Seconds file;
        for (int i = 0; i < length; ++i) file.push_back(camera.next());
        recordFile(disk, static_cast<int>(all.size()), file);
        const RecordDay day{disk->root(), sourceFolderName(Gate), dayName(midnight + time)};
        const std::string name = recordFileName(day.source, midnight + time, static_cast<int>(all.size()));
        std::filesystem::resize_file(day.file(name), packetsOf(file).size());  // as a server keeps it
        all.insert(all.end(), file.begin(), file.end());
    }
    const std::size_t shown = all[0].packets.size() * 6 / 10;  // a key picture is half of it
    for (const std::shared_ptr<Disk>& each :
         {std::shared_ptr<Disk>(disk), std::shared_ptr<Disk>(new PlainDisk(folder / ""))}) {
        for (const int length : {100, 1000, 65'536, 1'000'000}) {
            SCOPED_TRACE(std::to_string(length) + (each->hasIndexes() ? "" : " from a server"));
            RecordPlayback playback;
            ASSERT_EQ(playback.open({each}, Gate, {midnight - 4}), 0);
            std::string whole;
            EXPECT_EQ(playToEnd(playback, &whole), 0);
            EXPECT_EQ(whole.size(), packetsOf(all).size());
            std::vector<char> piece(length);
            for (auto second = all.rbegin(); second != all.rend(); ++second) {
                ASSERT_EQ(playback.locatePreviousKey(), 0) << second->stretch.time - midnight;
                std::string played;
                while (played.size() < shown) {
                    const int count = playback.read(piece.data(), length);
                    ASSERT_GT(count, 0);
                    played.append(piece.data(), count);
                }
                EXPECT_TRUE(played.compare(0, shown, second->packets, 0, shown) == 0)
                    << second->stretch.time - midnight;
            }
            EXPECT_NE(playback.locatePreviousKey(), 0);
            ASSERT_TRUE(playback.locateNextKey() == 0 && playback.read(piece.data(), length) > 0);
            EXPECT_EQ(playback.locatePreviousKey(), 0);
        }
    }
}

/// Two programs record one camera: one all the time, the other one when there is an alarm.
TEST(RecordPlayback, ReadsRecordingsThatSearchesDoNot) {
    struct CountingDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
            recordings += path.ends_with(".ts") ? 1 : 0;
            return LocalDisk::open(path, use);
        }
        int recordings = 0;
    };
    const TempFolder folder;
    const auto disk = std::make_shared<CountingDisk>(folder / "");
    TestCamera camera(Noon);
    Seconds all;
    for (int i = 0; i < 30; ++i) all.push_back(camera.next());
    recordFile(disk, 0, all);
    Seconds alarm(all.begin() + 10, all.begin() + 13);
    for (auto& second : alarm) second.stretch.alarms.add(1, 2);
    recordFile(disk, 1, alarm);

    disk->recordings = 0;
    std::vector<RecordFindings> found, alarms;
    EXPECT_EQ(searchRecords({disk}, {}, found), 0);
    RecordQuery query;
    query.onlyAlarms = true;
    EXPECT_EQ(searchRecords({disk}, query, alarms), 0);
    EXPECT_EQ(disk->recordings, 0);
    ASSERT_TRUE(alarms.size() == 1 && alarms[0].segments.size() == 1);
    EXPECT_EQ(alarms[0].segments[0].begin, Noon + 10);
    EXPECT_EQ(alarms[0].segments[0].end, Noon + 13);
    EXPECT_TRUE(play({disk}, Gate, {Noon}) == packetsOf(all));
}

/// A camera goes from one disk to another and back within a moment.
TEST(RecordPlayback, PlaysWhatEndedFirstOfTwoFilesOfOneSecond) {
    const TempFolder folder;
    TestCamera camera(Noon);
    const Seconds seconds{camera.next(), camera.next(), camera.next()};
    const std::vector<Seconds> files{{seconds[1], seconds[2]}, {seconds[0]}};
    Disks disks;
    for (Seconds file : files) {
        const std::string root = folder / std::to_string(disks.size());
        std::filesystem::create_directories(root);
        disks.push_back(std::make_shared<LocalDisk>(root));
        file[0].stretch.time = Noon;
        file[0].stretch.seconds = 0;
        recordFile(disks.back(), static_cast<int>(disks.size()), file);
    }
    std::string played;
    RecordPlayback playback;
    ASSERT_EQ(playback.open(disks, Gate, {Noon - 1}), 0);
    EXPECT_EQ(playToEnd(playback, &played), 0);
    EXPECT_EQ(played.substr(0, seconds[0].packets.size()), seconds[0].packets);
    EXPECT_EQ(played.size(), packetsOf(seconds).size());
}

/// What begins without a key picture was once recorded without the mark of summer time.
TEST(RecordPlayback, KnowsSummerTimeByTheNeighbouringFiles) {
    const TempFolder folder;
    Disks disks;
    for (const char* name : {"a", "b"}) {
        std::filesystem::create_directories(folder / name);
        disks.push_back(std::make_shared<LocalDisk>(folder / name));
    }
    TestCamera camera(Noon);
    Seconds all;
    for (const bool isKey : {true, false, false, true, false, false}) {
        Seconds file{camera.next(), camera.next()};
        file[0].stretch.isKey = isKey;
        const auto number = static_cast<int>(all.size() / 2);
        recordFile(disks[number % 2], number, file, isKey);
        all.insert(all.end(), file.begin(), file.end());
    }
    EXPECT_TRUE(play(disks, Gate, {Noon}) == packetsOf(all));
}

TEST(RecordPlayback, ShowsNothingOfATimeBeforeAGap) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    const Seconds seconds = sendForTwoAlarms(12, 4);
    recordFile(disk, 0, seconds);
    const struct {
        int begin, end;  // 0 is none
        int result, first;
    } cases[] = {
        {6, 0, 0, 4},   {10, 0, 0, 8},     {12, 0, 0, 12},    {30, 0, 0, 12},   {30, 61, 0, 12},
        {67, 0, 0, 16}, {13, 59, -728, 0}, {30, 60, -728, 0}, {72, 0, -728, 0},
    };
    for (const auto& c : cases) {
        const TimeSpan time{Noon + c.begin, c.end == 0 ? std::nullopt : std::optional(Noon + c.end)};
        RecordPlayback playback, other;
        EXPECT_EQ(playback.open({disk}, Gate, time), c.result) << c.begin;
        ASSERT_EQ(other.open({disk}, Gate, {Noon, time.end}), 0);
        EXPECT_EQ(other.locateTime(time.begin), c.result) << c.begin;
        if (c.result != 0) continue;
        for (RecordPlayback* each : {&playback, &other}) {
            std::string played(seconds[c.first].packets.size(), '\0');
            EXPECT_EQ(each->read(played.data(), static_cast<int>(played.size())), played.size());
            EXPECT_TRUE(played == seconds[c.first].packets) << c.begin;
        }
    }
    // Backwards it goes on before the gap.
    RecordPlayback playback;
    ASSERT_EQ(playback.open({disk}, Gate, {Noon, Noon + 50}), 0);
    EXPECT_EQ(playback.locatePreviousKey(Noon + 30), 0);
    std::string played;
    EXPECT_EQ(playToEnd(playback, &played), 0);
    EXPECT_TRUE(played == packetsOf({seconds.begin() + 8, seconds.begin() + 12}));
}

/// As when a camera was away just after a full file had been followed by another one.
TEST(RecordPlayback, ShowsNothingOfATimeBeforeAGapInAFileThatBeginsWithoutAKeyPicture) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    const Seconds seconds = sendForTwoAlarms(6, 6);
    recordFile(disk, 0, {seconds.begin(), seconds.begin() + 4});
    recordFile(disk, 1, {seconds.begin() + 4, seconds.end()});
    for (const auto& [time, first] : {std::pair{4, 0}, {5, 0}, {6, 6}, {30, 6}, {60, 6}}) {
        RecordPlayback playback;
        std::string played;
        ASSERT_EQ(playback.open({disk}, Gate, {Noon + time}), 0);
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_TRUE(played == packetsOf({seconds.begin() + first, seconds.end()})) << time;
    }
}

TEST(RecordPlayback, ShowsWhatLiesOnADiskThatCanOnlyBeRead) {
    if (!quenor::isInNamespace("mkdir $TMPDIR/disk $TMPDIR/copy\nmount -t tmpfs none $TMPDIR/disk\n")) return;
    const std::string top = std::filesystem::temp_directory_path(), root = top + "/disk";
    quenor::Settings::instance().programFolder = top;
    const auto disk = std::make_shared<LocalDisk>(root);
    TestCamera camera(Noon);
    const Seconds seconds{camera.next(), camera.next(), camera.next()};
    recordFile(disk, 0, seconds);
    std::filesystem::copy(root, top + "/copy", std::filesystem::copy_options::recursive);
    const auto resultOfAll = [&] { return searchAndPlay(disk, seconds); };
    {
        // After an error it takes nothing any more, and whoever tries that takes it from nobody else.
        const quenor::DiskFault refusing(root, quenor::DiskFault::ReadOnly);
        EXPECT_NE(setRecordsLocked({disk}, Gate, {Noon}, true), 0);
        EXPECT_EQ(disk->state(), Disk::Failed);
        EXPECT_EQ(resultOfAll(), 0);
        EXPECT_EQ(disk->check(), Disk::Failed);
        EXPECT_EQ(resultOfAll(), 0);
    }
    EXPECT_EQ(disk->check(), Disk::Usable);
    ASSERT_EQ(quenor::runProgram("mount", {"-o", "remount,ro", "none", root}), 0);
    EXPECT_EQ(disk->check(), Disk::Failed);
    EXPECT_EQ(resultOfAll(), 0);

    // Without its disk the place is empty, unless recordings lie there, too.
    ASSERT_EQ(quenor::runProgram("umount", {root}), 0);
    EXPECT_EQ(disk->check(), Disk::Failed);
    EXPECT_EQ(resultOfAll(), Result::RecordDiskUnknown);
    EXPECT_NE(deleteRecords({disk}, Gate, {Noon, Noon + 3}), 0);
    EXPECT_NE(setRecordsLocked({disk}, Gate, {Noon}, false), 0);
    std::filesystem::create_directories(root + "/record/empty");
    EXPECT_EQ(resultOfAll(), Result::RecordDiskUnknown);
    std::filesystem::copy(top + "/copy", root, std::filesystem::copy_options::recursive);
    for (const auto& each : {disk, std::make_shared<LocalDisk>(root)}) {
        EXPECT_EQ(each->check(), Disk::Failed);
        EXPECT_EQ(searchRecords({each}, {}, *std::make_unique<std::vector<RecordFindings>>()), 0);
        EXPECT_FALSE(each->open(root + "/record/new", FileUse::Append));
        EXPECT_NE(deleteRecords({each}, Gate, {Noon, Noon + 3}), 0);
    }
    EXPECT_EQ(resultOfAll(), 0);
}

TEST(RecordPlayback, LosesNoMoreThanABadSector) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    const Seconds seconds = recordRareKeys(disk);
    const std::string all = packetsOf(seconds), lost(4096, '\0');
    const std::string source = sourceFolderName(Gate);
    const RecordDay day{disk->root(), source, dayName(Noon)};
    const quenor::DiskFault fault(day.file(recordFileName(source, Noon, 0)), quenor::DiskFault::BadBlock, 8192);
    for (const int length : {100'000, 1000, 100}) {
        RecordPlayback playback;
        ASSERT_EQ(playback.open({disk}, Gate, {Noon}), 0);
        std::vector<char> piece(length);
        std::string played;
        for (int count; (count = playback.read(piece.data(), length)) > 0;) played.append(piece.data(), count);
        EXPECT_TRUE(played == std::string(all).replace(8192, lost.size(), lost)) << length;
    }
}

TEST(RecordPlayback, EndsAlsoWhereADamagedIndexGoesBackInTime) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    TestCamera camera(Noon);
    const Seconds seconds{camera.next(), camera.next()};
    recordFile(disk, 0, seconds);
    const auto index = DayIndex::of(disk, {disk->root(), sourceFolderName(Gate), dayName(Noon)});
    const IndexEntry entry = index->read()->back();
    DayIndex::Place place{entry.head.fileName, entry.begin, entry.end, entry.openBlock};
    for (const int time : {100, 1}) {
        const IndexItem item{.time = time, .duration = 1, .size = PacketSize, .alarms = {}};
        ASSERT_TRUE(index->addItem(encodeIndexItem(item, 0, true), place));
    }
    RecordPlayback playback;
    ASSERT_EQ(playback.open({disk}, Gate, {Noon, Noon + 50}), 0);
    std::string played;
    EXPECT_EQ(playToEnd(playback, &played), 0);
    EXPECT_TRUE(played == packetsOf(seconds));
}

TEST(RecordPlayback, BeginsWithAKeyPictureThatLiesInTheFileBefore) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    const Seconds seconds = recordRareKeys(disk);
    for (const auto& [time, first] : {std::pair{3, 0}, {6, 0}, {7, 0}, {8, 8}, {10, 8}}) {
        RecordPlayback playback;
        ASSERT_EQ(playback.open({disk}, Gate, {Noon + time}), 0);
        std::string played, rest;
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_TRUE(played == packetsOf({seconds.begin() + first, seconds.end()})) << time;
        EXPECT_EQ(playback.open({disk}, Gate, {Noon + time, Noon + time}), 0) << time;
        ASSERT_EQ(playback.open({disk}, Gate, {Noon}), 0);
        EXPECT_EQ(playback.locateTime(Noon + 10), 0);
        EXPECT_EQ(playback.locateTime(Noon + time), 0);
        EXPECT_EQ(playToEnd(playback, &rest), 0);
        EXPECT_TRUE(rest == played) << time;
    }
}

/// As on a full disk, where the earliest files make room for new ones.
TEST(RecordPlayback, BeginsWithTheFirstKeyPictureWhereTheFileBeforeHasGone) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    const Seconds seconds = recordRareKeys(disk);
    ASSERT_EQ(deleteRecords({disk}, Gate, {Noon, Noon + 6}), 0);
    for (const int time : {0, 6, 7, 8}) {
        RecordPlayback playback;
        std::string played;
        ASSERT_EQ(playback.open({disk}, Gate, {Noon + time}), 0);
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_TRUE(played == packetsOf({seconds.begin() + 8, seconds.end()})) << time;
    }
}

TEST(RecordPlayback, GoesToTheLastKeyPictureBeforeATime) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    TestCamera camera(Noon);
    Seconds seconds;
    for (int i = 0; i < 12; ++i) seconds.push_back(camera.next(i % 4 == 0));
    recordFile(disk, 0, seconds);
    const RecordDay day{disk->root(), sourceFolderName(Gate), dayName(Noon)};
    std::filesystem::resize_file(day.file(recordFileName(day.source, Noon, 0)), packetsOf(seconds).size());
    for (const auto& each : {std::shared_ptr<Disk>(disk), std::shared_ptr<Disk>(new PlainDisk(folder / ""))}) {
        for (const auto& [time, key] : {std::pair{3, 0}, {4, 0}, {6, 4}, {8, 4}, {9, 8}, {20, 8}}) {
            RecordPlayback playback;
            std::string played;
            ASSERT_EQ(playback.open({each}, Gate, {Noon}), 0);
            EXPECT_EQ(playback.locatePreviousKey(Noon + time), 0) << time;
            EXPECT_EQ(playToEnd(playback, &played), 0);
            EXPECT_TRUE(played == packetsOf({seconds.begin() + key, seconds.end()})) << time;
        }
    }
}

TEST(RecordPlayback, GoesToTheNextKeyPictureWithinTheNextFile) {
    for (const int length : {12, 8}) {
        const TempFolder folder;
        const auto disk = std::make_shared<LocalDisk>(folder / "");
        const Seconds seconds = recordRareKeys(disk, length);
        const bool hasNext = length > 8;
        RecordPlayback playback;
        std::string played;
        ASSERT_EQ(playback.open({disk}, Gate, {Noon}), 0);
        EXPECT_EQ(playback.locateNextKey(), hasNext ? 0 : Result::RecordReadEnd);
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_TRUE(played == packetsOf({seconds.begin() + (hasNext ? 8 : 0), seconds.end()})) << length;
    }
}

/// A slow disk got the first seconds of each file before its camera went to another one.
TEST(RecordPlayback, BeginsWithAKeyPictureBeforeWhatASlowDiskHoldsOnceMore) {
    const TempFolder folder;
    std::vector<std::shared_ptr<Disk>> disks;
    for (const char* name : {"fast", "slow"}) {
        std::filesystem::create_directories(folder / name);
        disks.push_back(std::make_shared<LocalDisk>(folder / name));
    }
    const Seconds seconds = recordRareKeys(disks[0]);
    recordFile(disks[1], 2, {seconds.begin(), seconds.begin() + 1});
    recordFile(disks[1], 3, {seconds.begin() + 6, seconds.begin() + 7});
    for (const int time : {6, 7}) {
        RecordPlayback playback;
        std::string played;
        ASSERT_EQ(playback.open(disks, Gate, {Noon + time}), 0);
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_TRUE(played == packetsOf(seconds)) << time;
    }
}

/// A recording came home from a backup disk in part, and then once more from its begin on.
TEST(RecordPlayback, ShowsNothingEarlierOfWhatHasComeHomeTwice) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    TestCamera camera(Noon);
    Seconds seconds;
    for (int i = 0; i < 12; ++i) seconds.push_back(camera.next());
    int number = 0;
    for (const auto& [first, last] : {std::pair(0, 6), {6, 12}, {0, 9}})
        recordFile(disk, number++, {seconds.begin() + first, seconds.begin() + last}, false, IndexKind::Backup);
    for (const int time : {0, 7, 10}) {
        RecordPlayback playback;
        std::string played;
        ASSERT_EQ(playback.open({disk}, Gate, {Noon + time, Noon + 12}), 0);
        EXPECT_EQ(playToEnd(playback, &played), 0);
        EXPECT_TRUE(played == packetsOf({seconds.begin() + time, seconds.end()})) << time;
    }
}

TEST(RecordPlayback, ShowsWhatIsLockedFromItsBeginOn) {
    const TempFolder folder;
    const auto disk = std::make_shared<LocalDisk>(folder / "");
    recordRareKeys(disk);
    const RecordDay day{disk->root(), sourceFolderName(Gate), dayName(Noon)};
    for (const bool isLocked : {true, false}) {
        ASSERT_EQ(setRecordsLocked({disk}, Gate, {Noon + 7, Noon + 7}, isLocked), 0);
        const auto entries = DayIndex::of(disk, day)->read();
        for (const IndexEntry& entry : *entries) EXPECT_EQ(entry.isLocked(), isLocked) << entry.head.fileName;
    }
}
