#include "vexcore/Results.h"
#include "vexcore/storage/RecordRoom.h"

#include <gmock/gmock.h>

#include <thread>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/OwnNamespace.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/disks/DiskNote.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/playback/RecordSearch.h"

using namespace vexcore;

namespace {

constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00
constexpr std::int64_t FileSize = 100'000;

RecordSource sourceOf(int camera) { return {"cam", "10.0.0.5", camera}; }

/// Adds up what is read of a file.
struct CountedFile : DiskFile {
    CountedFile(std::unique_ptr<DiskFile> counted, std::atomic<std::int64_t>& bytes)
        : file(std::move(counted)), sum(bytes) {}
    std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) override {
        const std::int64_t count = file->read(buffer, length, offset);
        sum += count;
        return count;
    }
    bool write(const void*, std::size_t, std::int64_t) override { return false; }
    bool sync() override { return false; }
    std::int64_t length() override { return file->length(); }

    const std::unique_ptr<DiskFile> file;
    std::atomic<std::int64_t>& sum;
};

/// Counts how often somebody looks through it, and may lack descriptors for its empty files.
class CountingDisk : public LocalDisk {
public:
    using LocalDisk::LocalDisk;
    bool clear(const std::string& path, std::int64_t length) override {
        return !lacksDescriptors && LocalDisk::clear(path, length);
    }
    bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
        if (folder.find("/20") != std::string::npos) ++listedDays;
        const bool isHidden = !hiddenFolder.empty() && folder.ends_with(hiddenFolder);
        return !lacksDescriptors && !isHidden && LocalDisk::list(folder, entries);
    }
    std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
        if (path.ends_with(".index") && use == FileUse::Read) ++readIndexes;
        auto file = LocalDisk::open(path, use);
        if (!isWatched(path) || use != FileUse::Read || file == nullptr) return file;
        return isUnreadable ? nullptr : std::make_unique<CountedFile>(std::move(file), readOfWatched);
    }
    using LocalDisk::presenceOf;
    Presence presenceOf(const std::string& path, quenor::FileState& state) override {
        if (isWatched(path)) ++looksAtWatched;
        return LocalDisk::presenceOf(path, state);
    }
    bool move(const std::string& from, const std::string& to) override {
        if (to.ends_with(".ts")) policies = readNote(*this, root() + "record/policies").value_or("");
        return (closedFolder.empty() || to.find(closedFolder) == std::string::npos) && LocalDisk::move(from, to);
    }
    void watch(const std::string& index) {
        const std::lock_guard guard(mutex_);
        watched_ = index;
    }
    std::atomic<int> readIndexes{0}, listedDays{0};
    std::string policies;      // that the disk knew when it got its last recording
    std::string closedFolder;  // takes no files, as one that belongs to somebody else
    std::string hiddenFolder;  // can't be listed now
    std::atomic<bool> lacksDescriptors{false};
    std::atomic<bool> isUnreadable{false};
    std::atomic<std::int64_t> readOfWatched{0};
    std::atomic<int> looksAtWatched{0};

private:
    bool isWatched(const std::string& path) {
        const std::lock_guard guard(mutex_);
        return path == watched_;
    }
    std::mutex mutex_;  // the disk's own thread looks, too
    std::string watched_;
};

struct Frames : HeldFrames {
    bool continueAt(std::int64_t) override { return true; }
};

/// Remembers them. The threads of disks tell some, too.
class Alarms : public StorageListener {
public:
    void onDiskAlarm(const DiskAlarm& alarm) override {
        const std::lock_guard guard(mutex_);
        codes_.push_back(alarm.code);
    }
    void onClockJump() override {}
    void onLostPlace() override {}
    std::vector<int> codes() {
        const std::lock_guard guard(mutex_);
        return codes_;
    }

private:
    std::mutex mutex_;
    std::vector<int> codes_;
};

class RecordRoomTest : public testing::Test {
protected:
    RecordRoomTest() : directories_([this](const DirectorySettings& settings) { return make(settings); }) {
        settings_.fileSize = FileSize;
    }
    void TearDown() override {
        directories_.stop();
        if (std::filesystem::exists(folder_ / "record")) {
            EXPECT_EQ(runRecords("check", disk_->root()), "\n");
        }
    }

    std::shared_ptr<RecordDirectory> make(const DirectorySettings& settings) {
        const bool isOther = settings.root != disk_->root();
        const auto disk = isOther ? std::make_shared<LocalDisk>(settings.root) : std::shared_ptr<Disk>(disk_);
        const auto directory = std::make_shared<IndexedDirectory>(settings, disk);
        directory->turn(nullptr);  // its own thread would do so a moment later
        return directory;
    }
    /// A disk for so many recordings. These cameras are recorded in a cycle, or keep their recordings for some days.
    void start(int files, int cameras, int keepDays = -1) {
        settings_.root = settings_.diskName = disk_->root();
        settings_.usableSpace = spaceFor(files);
        for (int i = 1; i <= cameras; ++i)
            directories_.setPolicy({sourceOf(i), 0, keepDays < 0, std::max(keepDays, 0)});
        directories_.setDirectories({settings_});
    }
    /// Each for two recordings. The root of the other one.
    std::string startOnTwoDisks() {
        start(2, 2);
        DirectorySettings other = settings_;
        other.root = other.diskName = folder_ / "other/";
        std::filesystem::create_directory(other.root);
        directories_.setDirectories({settings_, other});
        return other.root;
    }
    void restart() {
        directory()->turn(nullptr);  // so that the disk knows how long recordings are kept
        directories_.stop();
        directories_.setDirectories({settings_});
    }
    std::int64_t spaceFor(int files) const { return (files + 1) * settings_.fileSize * 100 / 95 + settings_.fileSize; }
    /// Whoever asks the disk in this moment seems to have waited all that time, until the next turn.
    void advance(std::int64_t microseconds) {
        clock_.advance(microseconds);
        directory()->turn(nullptr);
    }
    std::shared_ptr<RecordDirectory> directory() const { return directories_.directories()[0]; }

    /// Makes so many files of a second each. The result of the last write; it ends with the first that fails.
    int record(int camera, int files, std::int64_t begin = Noon, int width = 640) {
        return recordInto(directories_, camera, files, begin, width);
    }
    static int recordInto(RecordDirectories& directories, int camera, int files, std::int64_t begin, int width = 640) {
        Frames frames;
        TestCamera pictures(begin);
        RecordStorage storage(directories, frames);
        int result = storage.open(sourceOf(camera), false);
        for (int i = 0; i < files && result == 0; ++i) {
            const TestCamera::Second second = pictures.next();
            RecordBlock block = second.block();
            block.startsFile = true;
            block.stream.width = width + i;
            result = storage.write(block);
        }
        return result;
    }
    /// How many files there are of a camera, or of all with 0.
    int count(int camera = 0) const {
        int files = 0;
        forEachDay(*disk_, camera == 0 ? CameraChoice() : sourceOf(camera), "", "", [&](const RecordDay& day) {
            std::vector<quenor::FolderEntry> entries;
            disk_->list(day.folder(), entries);
            files += std::count_if(entries.begin(), entries.end(), [](const auto& e) { return isRecordFile(e.name); });
            return true;
        });
        return files;
    }

    quenor::ClockShift clock_;
    const TempFolder folder_;
    const std::shared_ptr<CountingDisk> disk_ = std::make_shared<CountingDisk>(folder_ / "");
    DirectorySettings settings_;
    RecordDirectories directories_;
};

}  // namespace

TEST_F(RecordRoomTest, IsThereForAllWhoComeAtOnce) {
    constexpr int cameras = 300;
    start(2 * cameras, cameras);
    const auto recordAll = [&](std::int64_t begin, int files) {
        std::vector<std::thread> threads;
        std::atomic<int> failed{0};
        // Of another size each time, or one could go on in a file that is the earliest.
        const int width = static_cast<int>(begin - Noon) + 640;
        for (int i = 1; i <= cameras; ++i)
            threads.emplace_back([&, i] { failed += record(i, files, begin, width) != 0; });
        for (std::thread& thread : threads) thread.join();
        return failed.load();
    };
    EXPECT_EQ(recordAll(Noon, 2), 0);
    EXPECT_EQ(count(), 2 * cameras);  // nothing went while files could be made
    EXPECT_EQ(recordAll(Noon + 100, 1), 0);
    EXPECT_EQ(count(), 2 * cameras);
    std::vector<RecordFindings> found;
    EXPECT_EQ(searchRecords({disk_}, {{}, {Noon + 100, Noon + 200}}, found), 0);
    EXPECT_EQ(found.size(), cameras);
}

/// At midnight all would otherwise wait for the same recording, all but one in vain.
TEST_F(RecordRoomTest, IsAnotherOneForEachCamera) {
    start(4, 2);
    ASSERT_EQ(record(1, 4), 0);
    for (int i = 0; i < 3; ++i) {
        const auto earliest = directory()->earliest();
        EXPECT_EQ(earliest->beginTime, Noon + i);
        EXPECT_TRUE(directory()->take(*earliest));
        EXPECT_FALSE(directory()->take(*earliest));
    }
}

/// A slow disk may take so long to say what can go that somebody else has taken over by then.
TEST_F(RecordRoomTest, IsNotMadeForWhomNobodyWaitsAnyMore) {
    struct LostFrames : HeldFrames {
        bool continueAt(std::int64_t) override { return !areLost(); }
        bool areLost() const override { return lost; }
        bool lost = true;
    } frames;
    start(4, 2);
    ASSERT_EQ(record(1, 4), 0);
    TestCamera camera(Noon + 100);
    RecordStorage storage(directories_, frames);
    ASSERT_EQ(storage.open(sourceOf(2), false), 0);
    EXPECT_EQ(storage.write(camera.next().block()), Result::RecordFrameDropped);
    EXPECT_EQ(count(1), 4);
    frames.lost = false;
    EXPECT_EQ(storage.write(camera.next().block()), 0);
    EXPECT_EQ(count(1), 3);
}

TEST_F(RecordRoomTest, IsNotMadeFromWhatItsCameraHasGoneOnIn) {
    start(4, 2);
    ASSERT_EQ(record(1, 1), 0);
    const auto earliest = directory()->earliest();
    ASSERT_EQ(record(1, 1, Noon + 10), 0);
    ASSERT_EQ(count(1), 1);
    RecordPlace place;
    EXPECT_EQ(directory()->replace(*earliest, {sourceOf(2), Noon + 100}, place), Result::RecordNoFreeFile);
    EXPECT_EQ(count(1), 1);
}

TEST_F(RecordRoomTest, IsNotLookedForAgainAndAgainAmongEvidence) {
    start(20, 10);
    for (int i = 1; i <= 10; ++i) ASSERT_EQ(record(i, 2), 0);
    ASSERT_EQ(setRecordsLocked({disk_}, {}, {}, true), 0);
    EXPECT_EQ(record(1, 1, Noon + 100), Result::RecordNoRoom);
    disk_->readIndexes = 0;
    for (int i = 0; i < 100; ++i) EXPECT_EQ(record(1 + i % 10, 1, Noon + 100), Result::RecordNoRoom);
    EXPECT_LE(disk_->readIndexes, 500);  // most of them the camera's own, in which it might go on
    EXPECT_EQ(count(), 20);
    // Room is found soon when there is some.
    ASSERT_EQ(setRecordsLocked({disk_}, sourceOf(3), {}, false), 0);
    advance(4 * quenor::Second);
    EXPECT_EQ(record(1, 1, Noon + 100), 0);
    EXPECT_EQ(count(3), 1);
}

TEST_F(RecordRoomTest, ComesBackSoonAfterOthersHadAllInUse) {
    start(3, 2);
    ASSERT_EQ(record(1, 3), 0);
    std::vector<std::unique_ptr<DiskFile>> used;
    forEachDay(*disk_, {}, "", "", [&](const RecordDay& day) {
        const auto entries = DayIndex::of(disk_, day)->read();
        for (const IndexEntry& entry : *entries)
            used.push_back(disk_->open(day.file(entry.head.fileName), FileUse::Play));
        return true;
    });
    EXPECT_EQ(record(2, 1, Noon + 100), Result::RecordNoRoom);
    used.clear();
    advance(4 * quenor::Second);
    EXPECT_EQ(record(2, 1, Noon + 100), 0);
    EXPECT_EQ(count(1), 2);
}

TEST_F(RecordRoomTest, ComesFromCamerasThatAreGone) {
    start(6, 1);
    ASSERT_EQ(record(1, 3), 0);
    directories_.setPolicy({sourceOf(2), 0, false, 0});  // keeps all
    ASSERT_EQ(record(2, 3), 0);
    for (int i = 1; i <= 2; ++i) directories_.removePolicy(sourceOf(i));
    directories_.setPolicy({sourceOf(3)});
    restart();
    EXPECT_EQ(record(3, 8, Noon + 100), 0);
    EXPECT_EQ(count(1), 0);
    EXPECT_EQ(count(2), 3);
    EXPECT_EQ(count(3), 3);
}

TEST_F(RecordRoomTest, ComesFromUnknownCamerasAfterADay) {
    start(4, 1);
    ASSERT_EQ(record(1, 4), 0);
    directories_.removePolicy(sourceOf(1));
    directories_.stop();
    std::filesystem::remove(folder_ / "record/policies");
    directories_.setPolicy({sourceOf(2)});
    directories_.setDirectories({settings_});
    for (int i = 0; i < 2; ++i) {  // it is started again each night
        EXPECT_EQ(record(2, 1, Noon + 100), Result::RecordNoRoom);
        advance(13 * quenor::MicrosecondsPerHour);
        restart();
    }
    EXPECT_EQ(record(2, 1, Noon + 100), 0);
    EXPECT_EQ(count(1), 3);
}

TEST_F(RecordRoomTest, RunsOutWithTheDaysOfCamerasThatAreGone) {
    start(6, 1, 2);
    ASSERT_EQ(record(1, 3), 0);
    directories_.removePolicy(sourceOf(1));
    restart();
    directory()->deleteOutdated(Noon + 2 * quenor::SecondsPerDay);
    EXPECT_EQ(count(1), 3);
    directory()->deleteOutdated(Noon + 3 * quenor::SecondsPerDay);
    EXPECT_EQ(count(1), 0);
}

TEST_F(RecordRoomTest, IsWhatWasClearedFirst) {
    start(9, 1);
    for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(record(1, 2, Noon + 100 * i), 0);
        ASSERT_EQ(clearDevice({disk_}, "cam"), 0) << i;
    }
    ASSERT_EQ(record(1, 9, Noon + 1000), 0);
    EXPECT_EQ(count(1), 9);
}

TEST_F(RecordRoomTest, IsWhatOthersHaveJustDeleted) {
    start(4, 2);
    ASSERT_EQ(record(1, 8), 0);
    const int all = count();
    ASSERT_EQ(deleteRecords({disk_}, sourceOf(1), {Noon + 6, Noon + 8}), 0);
    ASSERT_LT(count(), all);
    ASSERT_EQ(record(2, all - count(), Noon + 100), 0);
    EXPECT_EQ(count(), all);
}

TEST_F(RecordRoomTest, GrowsAndShrinksWithItsSpace) {
    start(4, 1);
    ASSERT_EQ(record(1, 6), 0);
    EXPECT_EQ(count(), 4);
    settings_.usableSpace = spaceFor(10);
    directories_.setDirectories({settings_});
    directory()->turn(nullptr);
    ASSERT_EQ(record(1, 4, Noon + 100), 0);
    EXPECT_EQ(count(), 8);
    settings_.usableSpace = spaceFor(3);
    directories_.setDirectories({settings_});
    directory()->turn(nullptr);
    EXPECT_EQ(count(), 8);  // only the empty files went, until something has to go anyway
    EXPECT_EQ(directory()->freeSpace(), 0);
    ASSERT_EQ(record(1, 1, Noon + 200), 0);
    directory()->turn(nullptr);
    EXPECT_EQ(count(), 3);
    ASSERT_EQ(record(1, 5, Noon + 300), 0);
    EXPECT_EQ(count(), 3);
}

TEST(DirectorySettings, NameEachFolderOfAGroupOnce) {
    const auto directory = [](const char* root, int group, std::int64_t space) {
        DirectorySettings settings;
        settings.root = root;
        settings.group = group;
        settings.usableSpace = space;
        return settings;
    };
    std::string joined;
    for (const auto& each : joinFolders({directory("/a", 1, 100), directory("/b", 1, 7), directory("/a", 2, 30),
                                         directory("/a", 1, 200), directory("/c", 1, 0), directory("/c", 2, 50)}))
        joined += each.root + std::to_string(each.group) + " " + std::to_string(each.usableSpace) + ", ";
    EXPECT_EQ(joined, "/a1 230, /b1 7, /a2 230, /c1 0, /c2 0, ");
}

TEST_F(RecordRoomTest, IsThatOfAllGroupsInOneFolder) {
    start(4, 1);
    directories_.setPolicy({sourceOf(2), 1});
    DirectorySettings other = settings_;
    other.group = 1;
    other.usableSpace = spaceFor(8);
    directories_.setDirectories({settings_, other});
    for (int i = 0; i < 4; ++i) {
        for (const int camera : {2, 1}) {
            clock_.advance(61 * quenor::Second);
            for (const auto& directory : directories_.directories()) directory->turn(nullptr);
            EXPECT_EQ(record(camera, 4, Noon + 100 * i + camera), 0);
        }
    }
    EXPECT_GE(count(), 4 + 8);
}

TEST_F(RecordRoomTest, DoesNotDoubleWhenSomebodyDeletesTheEmptyFiles) {
    start(6, 1);
    ASSERT_EQ(record(1, 4), 0);
    for (const bool isRunning : {true, false}) {
        if (!isRunning) directories_.stop();
        std::filesystem::remove_all(folder_ / "record/empty");
        if (!isRunning) directories_.setDirectories({settings_});
        for (int i = 1; i < 5; ++i) {
            ASSERT_EQ(record(1, 4, Noon + 100 * i + isRunning), 0);
            directory()->turn(nullptr);
        }
        EXPECT_EQ(count(), 6) << isRunning;
    }
}

TEST_F(RecordRoomTest, ComesBackWhenSomebodyDeletesByHand) {
    start(6, 2, 0);  // all is kept
    const auto removeCamera = [&] { std::filesystem::remove_all(folder_ / "record/cam_10.0.0.5_1"); };
    const std::function<void()> deletions[] = {
        removeCamera,
        [&] {
            removeCamera();
            restart();
        },
        [&] {
            EXPECT_EQ(deleteRecords({disk_}, sourceOf(1), {0, Noon + 10'000}), 0);
            std::filesystem::remove_all(folder_ / "record/recycleBin");
        },
    };
    std::int64_t time = Noon;
    EXPECT_EQ(record(2, 2), 0);
    for (const auto& deleteByHand : deletions) {
        EXPECT_EQ(record(1, 5, time += 100), Result::RecordNoRoom);
        EXPECT_EQ(count(1), 4);
        disk_->listedDays = 0;
        for (int i = 0; i < 100; ++i) EXPECT_EQ(record(1, 1, time += 10), Result::RecordNoRoom);
        for (int i = 0; i < 20; ++i) directory()->turn(nullptr);
        EXPECT_EQ(disk_->listedDays, 0);
        deleteByHand();
        advance(61 * quenor::Second);
        EXPECT_EQ(record(1, 4, time += 100), 0);
        EXPECT_EQ(count(), 6);
    }
}

TEST_F(RecordRoomTest, ComesBackWithinAnHourWhereRecordingsMakeRoom) {
    start(6, 2);
    EXPECT_EQ(record(1, 3), 0);
    EXPECT_EQ(record(2, 3), 0);
    std::filesystem::remove_all(folder_ / "record/cam_10.0.0.5_1");
    EXPECT_EQ(record(2, 3, Noon + 100), 0);
    EXPECT_EQ(count(), 3);
    advance(quenor::MicrosecondsPerHour + quenor::Second);
    EXPECT_EQ(record(2, 4, Noon + 200), 0);
    EXPECT_EQ(count(), 6);
}

TEST_F(RecordRoomTest, IsNotTakenTwiceWhenSomebodyDeletesByHandToo) {
    start(10, 2);
    EXPECT_EQ(record(1, 5), 0);
    EXPECT_EQ(record(2, 5, Noon + 10), 0);
    clock_.advance(61 * quenor::Second);
    std::filesystem::remove_all(folder_ / "record/cam_10.0.0.5_1");
    settings_.usableSpace = spaceFor(6);
    directories_.setDirectories({settings_});
    directory()->turn(nullptr);
    EXPECT_EQ(record(2, 1, Noon + 100), 0);
    directory()->turn(nullptr);
    EXPECT_EQ(count(), 5);
}

TEST_F(RecordRoomTest, IsNotHeldByALeftoverOfAnotherRecorder) {
    for (const DiskKind kind : {DiskKind::Local, DiskKind::Card}) {
        std::filesystem::remove_all(folder_ / "record");
        std::filesystem::create_directories(folder_ / "record/empty");
        const std::string leftover = folder_ / "record/empty/OTHER_90000";
        std::ofstream(leftover) << std::string(FileSize, ' ');
        settings_.kind = kind;
        start(4, 1);
        EXPECT_EQ(record(1, 4), 0);
        EXPECT_EQ(count(), 4);
        EXPECT_FALSE(std::filesystem::exists(leftover));
        directories_.stop();
    }
}

TEST_F(RecordRoomTest, IsGivenBackByEmptyFilesFirst) {
    start(200, 1);
    ASSERT_EQ(record(1, 10), 0);
    settings_.usableSpace = spaceFor(20);
    directories_.setDirectories({settings_});
    for (int i = 0; i < 5; ++i) {
        directory()->turn(nullptr);
        ASSERT_EQ(record(1, 2, Noon + 100 + 10 * i), 0);
    }
    EXPECT_EQ(count(), 20);
    EXPECT_EQ(directory()->fileCounts().all, 21);
}

TEST_F(RecordRoomTest, IsGivenBackOnceByTwoProgramsAtATime) {
    start(40, 1);
    ASSERT_EQ(record(1, 8), 0);
    const auto busy = std::make_shared<BusyDisk>(disk_->root());
    IndexedDirectory other(settings_, busy);
    other.turn(nullptr);
    settings_.usableSpace = spaceFor(30);
    other.change(settings_);
    busy->onRemoving("_00014", [&] {
        directories_.setDirectories({settings_});
        directory()->turn(nullptr);
    });
    other.turn(nullptr);
    ASSERT_TRUE(busy->awaitOther());
    for (int i = 0; i < 2; ++i) other.turn(nullptr);
    ASSERT_EQ(record(1, 22, Noon + 100), 0);
    EXPECT_EQ(count(), 30);
}

TEST_F(RecordRoomTest, IsNotTakenFromAProgramThatWantsMore) {
    start(10, 1);
    ASSERT_EQ(record(1, 8), 0);
    DirectorySettings less = settings_;
    less.usableSpace = spaceFor(3);
    RecordDirectories other([this](const DirectorySettings& settings) { return make(settings); });
    other.setPolicy({sourceOf(2)});
    other.setDirectories({less});
    std::int64_t time = Noon;
    const auto recordThere = [&](int times) {
        for (int i = 0; i < times; ++i) {
            EXPECT_EQ(recordInto(other, 2, 2, time += 100), 0);
            for (const auto& each : {other.directories()[0], directory()}) each->turn(nullptr);
        }
    };
    recordThere(4);
    EXPECT_EQ(count(), 8);
    // What it gives back because it wants still less goes once, and the other one may have it again.
    less.usableSpace = spaceFor(2);
    other.setDirectories({less});
    recordThere(2);
    EXPECT_EQ(count(), 2);
    ASSERT_EQ(record(1, 8, time += 100), 0);
    recordThere(2);
    EXPECT_EQ(count(), 10);
    other.stop();
}

TEST_F(RecordRoomTest, IsMadeForTheIndexesOfANewDay) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=20m none $TMPDIR")) return;
    settings_.fileSize = 1 << 20;
    start(8, 2);
    ASSERT_EQ(record(1, 8), 0);
    {
        std::ofstream others(folder_ / "others");
        while (others << std::string(4096, ' ') << std::flush) continue;
    }
    EXPECT_EQ(record(2, 1, Noon + quenor::SecondsPerDay), 0);
    EXPECT_EQ(count(2), 1);
    EXPECT_EQ(count(1), 6);  // one for the index, one for the recording
}

/// There, files get their room only as they are written, and recordings for alarms are short.
TEST_F(RecordRoomTest, CostsNoMoreThanItHasToOnAStickThatOthersHaveFilled) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=6m none $TMPDIR")) return;
    const quenor::DiskFault stick(disk_->root(), quenor::DiskFault::Grudging);
    start(30, 2);
    ASSERT_EQ(record(1, 20), 0);
    ASSERT_EQ(record(2, 1), 0);  // its index needs room, too
    {
        std::ofstream others(folder_ / "others");
        while (others << std::string(4096, ' ') << std::flush) continue;
    }
    EXPECT_EQ(record(2, 1, Noon + 1000), 0);
    EXPECT_GE(count(1), 18);
    Frames frames;
    RecordStorage storage(directories_, frames);
    ASSERT_EQ(storage.open(sourceOf(2), false), 0);
    TestCamera camera(Noon + 2000);
    int written = 0;
    for (int i = 0; i < 60; ++i) {
        advance(quenor::Second);
        written += storage.write(camera.next().block()) == 0;
    }
    EXPECT_EQ(written, 60);  // old ones first, then its own
    storage.close();
}

/// Somebody copies a film onto a stick, and takes it away again.
TEST_F(RecordRoomTest, IsTheSameAgainOnceOthersHaveLeftAStick) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=6m none $TMPDIR")) return;
    const quenor::DiskFault stick(disk_->root(), quenor::DiskFault::Grudging);
    settings_.root = settings_.diskName = disk_->root();  // may be filled
    directories_.setPolicy({sourceOf(1)});
    directories_.setDirectories({settings_});
    ASSERT_EQ(record(1, 5), 0);
    const int files = directory()->fileCounts().all;
    {
        std::ofstream others(folder_ / "others");
        while (others << std::string(4096, ' ') << std::flush) continue;
    }
    EXPECT_EQ(record(1, 2, Noon + 100), 0);
    EXPECT_LT(directory()->fileCounts().all, files / 2);
    std::filesystem::remove(folder_ / "others");
    for (int i = 0; i < 3; ++i) advance(61 * quenor::Second);
    EXPECT_GT(directory()->fileCounts().all, files / 2);  // indexes have taken some room
}

TEST_F(RecordRoomTest, IsMadeOnceOthersHaveLeftAStickThatWasFullAtTheStart) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=6m none $TMPDIR")) return;
    const quenor::DiskFault stick(disk_->root(), quenor::DiskFault::Grudging);
    settings_.root = settings_.diskName = disk_->root();  // may be filled
    directories_.setPolicy({sourceOf(1)});
    directories_.setDirectories({settings_});
    {
        std::ofstream others(folder_ / "others");
        while (others << std::string(4096, ' ') << std::flush) continue;
    }
    restart();
    EXPECT_NE(record(1, 1), 0);
    std::filesystem::remove(folder_ / "others");
    advance(61 * quenor::Second);
    EXPECT_EQ(record(1, 1), 0);
}

/// They leave some at first, which isn't enough for all cameras.
TEST_F(RecordRoomTest, IsMadeForAllCamerasOnceOthersHaveLeftStepByStep) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=20m none $TMPDIR")) return;
    settings_.fileSize = 1 << 20;
    settings_.root = settings_.diskName = disk_->root();  // may be filled
    std::ofstream(folder_ / "others") << std::string(15 << 20, ' ');
    Alarms alarms;
    directories_.setListener(&alarms);
    for (int i = 1; i <= 5; ++i) directories_.setPolicy({sourceOf(i)});
    directories_.setDirectories({settings_});
    Frames frames;
    std::vector<std::unique_ptr<RecordStorage>> cameras;
    for (int i = 1; i <= 5; ++i) {
        cameras.push_back(std::make_unique<RecordStorage>(directories_, frames));
        ASSERT_EQ(cameras.back()->open(sourceOf(i), false), 0);
    }
    TestCamera pictures(Noon);
    const auto countWritten = [&] {
        const TestCamera::Second next = pictures.next();
        return std::count_if(cameras.begin(), cameras.end(), [&](auto& c) { return c->write(next.block()) == 0; });
    };
    EXPECT_LT(countWritten(), 5);
    std::filesystem::remove(folder_ / "others");
    for (int i = 0; i < 3; ++i) {
        advance(40 * quenor::Second);
        countWritten();
    }
    EXPECT_EQ(countWritten(), 5);
    for (auto& camera : cameras) camera->close();
    directories_.setListener(nullptr);
}

TEST_F(RecordRoomTest, PassesOverAFileWithABadSector) {
    start(4, 8);
    const std::string bad = folder_ / "record/empty/NVR_00001";
    const quenor::DiskFault fault(bad, quenor::DiskFault::Gone);
    int failures = 0;
    for (int i = 0; i < 8; ++i) {
        failures += record(1 + i, 1, Noon + i) != 0;
        directory()->turn(nullptr);
    }
    EXPECT_LE(failures, 2);
    EXPECT_EQ(count(), 3);
}

/// A slow disk on which a camera finds no room, too: two alarms mustn't take turns for ever.
TEST_F(RecordRoomTest, IsNotAskedForAloudOnADiskThatIsTooSlow) {
    Alarms alarms;
    settings_.root = disk_->root();
    settings_.usableSpace = spaceFor(1);
    const auto directory = make(settings_);
    directory->countWritten(0, 0);
    directory->countWritten(0, 200 * quenor::Second);
    clock_.advance(601 * quenor::Second);
    directory->countWritten(0, 0);
    for (int i = 0; i < 3; ++i) {
        directory->turn(&alarms);
        directory->tellFull(alarms, sourceOf(1));
    }
    EXPECT_THAT(alarms.codes(), testing::ElementsAre(RecorderAlarm::DiskFailed));
}

/// It may have been taken out just when the camera asked.
TEST_F(RecordRoomTest, IsNotAskedForAloudOnADiskThatHasFailed) {
    Alarms alarms;
    settings_.root = disk_->root();
    const auto directory = make(settings_);
    const quenor::DiskFault gone(disk_->root(), quenor::DiskFault::Gone);
    disk_->check();
    directory->tellFull(alarms, sourceOf(1));
    directory->turn(&alarms);
    EXPECT_THAT(alarms.codes(), testing::ElementsAre(RecorderAlarm::DiskFailed));
}

TEST_F(RecordRoomTest, IsNoLongerMissingOnceTheCameraHasFoundSome) {
    Alarms alarms;
    Frames frames;
    start(1, 2);
    directories_.setListener(&alarms);
    RecordStorage storage(directories_, frames);
    ASSERT_EQ(storage.open(sourceOf(1), false), 0);
    ASSERT_EQ(storage.write(TestCamera(Noon).next().block()), 0);
    EXPECT_NE(record(2, 1), 0);
    storage.close();
    clock_.advance(5 * quenor::Second);
    EXPECT_EQ(record(2, 1, Noon + 5), 0);
    directory()->turn(&alarms);
    EXPECT_THAT(alarms.codes(), testing::ElementsAre(RecorderAlarm::DiskFull, RecorderAlarm::DiskWorks));
    directories_.setListener(nullptr);
}

/// It is full for other reasons than recordings, so none of them helps.
TEST_F(RecordRoomTest, IsNotMadeAgainAndAgainWhereFilesFailAllTheSame) {
    Alarms alarms;
    start(30, 2);
    directories_.setListener(&alarms);
    ASSERT_EQ(record(1, 30), 0);
    Frames frames;
    RecordStorage storage(directories_, frames);
    ASSERT_EQ(storage.open(sourceOf(2), false), 0);
    TestCamera camera(Noon + 1000);
    const auto writeFor = [&](int seconds) {
        int written = 0;
        for (int i = 0; i < seconds; ++i) {
            written += storage.write(camera.next().block()) == 0;
            advance(quenor::Second);
        }
        return written;
    };
    {
        const quenor::DiskFault full(disk_->root(), quenor::DiskFault::Short, 30'000);
        writeFor(10);
        EXPECT_EQ(count(1), 27);
        EXPECT_EQ(alarms.codes().back(), RecorderAlarm::DiskFull);
        writeFor(180);
        EXPECT_EQ(count(1), 24);
    }
    EXPECT_GT(writeFor(100), 39);
    EXPECT_EQ(writeFor(100), 100);
    EXPECT_LT(count(1), 20);
    storage.close();
    directories_.setListener(nullptr);
}

/// A file keeps its room as long as somebody has it open, as it does in a snapshot of its disk. That another camera
/// goes on in a file from before says nothing.
TEST_F(RecordRoomTest, IsNotMadeAgainAndAgainWhereWhatGoesFreesNone) {
    if (!quenor::isInNamespace("mount -t tmpfs -o size=20m none $TMPDIR")) return;
    settings_.fileSize = 1 << 20;
    start(8, 3);
    ASSERT_EQ(record(1, 8), 0);
    Frames frames;
    RecordStorage other(directories_, frames);
    ASSERT_EQ(other.open(sourceOf(3), false), 0);
    TestCamera pictures(Noon + 1000);
    ASSERT_EQ(other.write(pictures.next().block()), 0);
    std::vector<std::ifstream> snapshot;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder_ / "record")) {
        if (entry.is_regular_file()) snapshot.emplace_back(entry.path());
    }
    {
        std::ofstream others(folder_ / "others");
        while (others << std::string(4096, ' ') << std::flush) continue;
    }
    clock_.advance(31 * quenor::Second);
    for (int i = 0; i < 9; ++i) {
        EXPECT_EQ(other.write(pictures.next().block()), 0);
        EXPECT_NE(record(2, 1, Noon + 1000 + i), 0);
        clock_.advance(quenor::Second);
    }
    other.close();
    EXPECT_EQ(count(1), 4);
}

TEST_F(RecordRoomTest, IsPaidForByACameraThatChangesAllTheTime) {
    start(100, 2);
    ASSERT_EQ(record(1, 60), 0);
    ASSERT_EQ(record(2, 300, Noon + 1000), 0);
    EXPECT_EQ(count(1), 31);
    EXPECT_EQ(count(2), 31);
}

TEST_F(RecordRoomTest, IsTakenOnlyWhereRecordingIsWanted) {
    for (const int attribute : {2, 3, 1}) {
        settings_.attribute = attribute;
        settings_.isEnabled = attribute != 1;
        start(4, 1);
        EXPECT_EQ(record(1, 1), Result::RecordNoGroup);
        EXPECT_FALSE(std::filesystem::exists(folder_ / "record"));
    }
    settings_.isEnabled = true;
    start(4, 1);
    EXPECT_EQ(record(1, 1), 0);
}

TEST_F(RecordRoomTest, IsThereForTwoFilesOfASecond) {
    // Files that another recorder made have no number, so nothing but the second tells a camera's recordings apart.
    std::filesystem::create_directories(folder_ / "record/empty");
    for (int i = 1; i <= 7; ++i)
        std::ofstream(folder_ / ("record/empty/OTHER_0000" + std::to_string(i))) << std::string(FileSize, ' ');
    start(6, 2);
    ASSERT_EQ(record(1, 5), 0);
    EXPECT_EQ(count(), 5);
    Frames frames;
    RecordStorage storage(directories_, frames);
    ASSERT_EQ(storage.open(sourceOf(2), false), 0);
    for (int i = 0; i < 3; ++i) {
        const TestCamera::Second second = TestCamera(Noon + 100).next();
        RecordBlock block = second.block();
        block.startsFile = true;
        block.stream.width = 100 + i;
        EXPECT_EQ(storage.write(block), 0);
    }
    storage.close();
    EXPECT_EQ(count(1), 3);
    EXPECT_EQ(count(2), 3);
}

TEST_F(RecordRoomTest, IsNotMadeWhileFilesCanNotBeOpened) {
    start(6, 2);
    ASSERT_EQ(record(1, 3), 0);
    directory()->earliest();  // known already
    for (int i = 0; i < 3; ++i) {
        disk_->lacksDescriptors = true;
        EXPECT_EQ(record(2, 1, Noon + 100), Result::RecordIoError);
        disk_->lacksDescriptors = false;
    }
    EXPECT_EQ(count(), 3);
    EXPECT_EQ(record(2, 3, Noon + 100), 0);
    EXPECT_EQ(count(), 6);
}

TEST_F(RecordRoomTest, IsNotMadeForAFolderThatTakesNoFiles) {
    start(6, 2);
    ASSERT_EQ(record(1, 3), 0);
    disk_->closedFolder = "/cam_10.0.0.5_2/";
    for (int i = 0; i < 5; ++i) EXPECT_EQ(record(2, 1, Noon + 100), Result::RecordIoError);
    EXPECT_EQ(count(1), 3);
    EXPECT_EQ(record(1, 3, Noon + 100), 0);
    EXPECT_EQ(count(1), 6);
}

TEST_F(RecordRoomTest, IsNotMadeFromWhatAnotherProgramKeeps) {
    start(4, 0);
    directories_.stop();
    const std::string records = folder_ / "record";
    RecordRetention one, other, next;
    one.follow({{sourceOf(1)}});
    one.remember(*disk_, records);
    other.follow({{sourceOf(2), 0, false, 0}});
    other.remember(*disk_, records);
    clock_.advance(quenor::MicrosecondsPerDay + quenor::Second);
    one.remember(*disk_, records);
    EXPECT_FALSE(one.makesRoom(sourceOf(2)));
    // Nor does either forget on the disk what the other wrote there.
    one.follow({{sourceOf(3)}});
    one.remember(*disk_, records);
    next.remember(*disk_, records);
    EXPECT_FALSE(next.makesRoom(sourceOf(2)));
    EXPECT_EQ(next.countCycling(), 2);
    // Another disk learns it, too, when it takes the place of this one.
    ASSERT_TRUE(std::filesystem::remove(records + "/policies"));
    clock_.advance(61 * quenor::Second);
    other.remember(*disk_, records);
    EXPECT_TRUE(std::filesystem::exists(records + "/policies"));
}

TEST_F(RecordRoomTest, IsNotMadeFromACameraThatKeepsItsRecordingsByNow) {
    start(4, 2);
    ASSERT_EQ(record(1, 2), 0);
    ASSERT_EQ(record(2, 2, Noon + 100), 0);
    const auto earliest = directory()->earliest();
    EXPECT_EQ(earliest->beginTime, Noon);
    directories_.setPolicy({sourceOf(1), 0, false, 7});
    RecordPlace place;
    EXPECT_EQ(directory()->replace(*earliest, {sourceOf(2), Noon + 200}, place), Result::RecordNoFreeFile);
    ASSERT_EQ(record(2, 2, Noon + 200), 0);
    EXPECT_EQ(count(1), 2);
    directories_.setPolicy({sourceOf(1)});
    advance(61 * quenor::Second);
    ASSERT_EQ(record(2, 2, Noon + 300), 0);
    EXPECT_EQ(count(1), 0);
}

/// Also before the next look at the disk, and when the recorder ends before it.
TEST_F(RecordRoomTest, IsNotMadeFromACameraThatWasClosedAtOnce) {
    start(4, 2);
    ASSERT_EQ(record(1, 2), 0);
    ASSERT_EQ(record(2, 2, Noon + 100), 0);
    directories_.setPolicy({sourceOf(1), 0, false, 7});
    directories_.closePolicy(sourceOf(1));
    ASSERT_EQ(record(2, 2, Noon + 200), 0);
    EXPECT_EQ(count(1), 2);
    directories_.setPolicy({sourceOf(2), 0, false, 7});
    directories_.closePolicy(sourceOf(2));
    directories_.stop();
    RecordRetention next;
    next.remember(*disk_, folder_ / "record");
    for (int camera = 1; camera < 3; ++camera)
        EXPECT_EQ(next.outdatedBefore(sourceOf(camera), Noon), Noon - 7 * quenor::SecondsPerDay);
}

TEST_F(RecordRoomTest, ComesFromTheEarliestThatWasUnlocked) {
    start(6, 2);
    ASSERT_EQ(record(1, 3), 0);
    ASSERT_EQ(record(2, 3, Noon + 100), 0);
    std::int64_t time = Noon + 100;
    for (const bool isKnown : {false, true}) {
        if (isKnown) {
            EXPECT_EQ(directory()->earliest()->day.source, sourceFolderName(sourceOf(1)));
        }
        const int before = count(1);
        ASSERT_EQ(setRecordsLocked({disk_}, sourceOf(1), {}, true), 0);
        ASSERT_EQ(record(2, 1, time += 100), 0);
        EXPECT_EQ(count(1), before);
        ASSERT_EQ(setRecordsLocked({disk_}, sourceOf(1), {}, false), 0);
        clock_.advance(2 * quenor::Second);
        ASSERT_EQ(record(2, 2, time += 100), 0);  // the first one goes on in the last file
        EXPECT_EQ(count(1), before - 1);
    }
}

/// A disk may hold thousands of such days, and cameras wait until it is known what may go.
TEST_F(RecordRoomTest, IsLookedForOnceInDaysOfWhichAllIsLocked) {
    start(4, 5);
    ASSERT_EQ(record(1, 2), 0);
    ASSERT_EQ(record(1, 2, Noon + quenor::SecondsPerDay), 0);
    ASSERT_EQ(setRecordsLocked({disk_}, {}, {Noon, Noon + 1}, true), 0);
    clock_.advance(2 * quenor::Second);
    disk_->watch(RecordDay{disk_->root(), sourceFolderName(sourceOf(1)), dayName(Noon)}.index());
    restart();
    EXPECT_EQ(directory()->earliest()->beginTime, Noon + quenor::SecondsPerDay);
    EXPECT_GT(disk_->readOfWatched, 0);
    EXPECT_LE(disk_->readOfWatched, 100'000);  // of half a megabyte, most of which is empty
    disk_->readOfWatched = 0;
    for (int i = 0; i < 3; ++i) advance(2 * quenor::MicrosecondsPerHour);
    EXPECT_EQ(disk_->readOfWatched, 0);
    ASSERT_EQ(setRecordsLocked({disk_}, {}, {Noon, Noon}, false), 0);
    advance(2 * quenor::MicrosecondsPerHour);
    EXPECT_EQ(directory()->earliest()->beginTime, Noon);
}

/// All cameras ask at midnight, when the disk has enough to do.
TEST_F(RecordRoomTest, IsKnownToAllWhoAskAtOnceByOneLookAtWhatIsLocked) {
    start(4, 5);
    ASSERT_EQ(record(1, 4), 0);
    ASSERT_EQ(setRecordsLocked({disk_}, {}, {Noon, Noon}, true), 0);
    ASSERT_TRUE(directory()->earliest());
    disk_->watch(RecordDay{disk_->root(), sourceFolderName(sourceOf(1)), dayName(Noon)}.index());
    clock_.advance(2 * quenor::Second);
    for (int i = 0; i < 300; ++i) ASSERT_TRUE(directory()->earliest());
    EXPECT_GT(disk_->looksAtWatched, 0);
    EXPECT_LE(disk_->looksAtWatched, 100);
}

/// What it recorded before the others is filed as if it were younger. A slower test would meet the disks' own threads,
/// which search them anew every now and then.
TEST_F(RecordRoomTest, ComesFromACameraThatIsAheadBeforeAnotherDisksNewestNotUnderTsan) {
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    const std::string other = startOnTwoDisks();
    for (int i = 0; i < 2; ++i) {  // each camera stays on its disk
        ASSERT_EQ(record(2, 1, now + 3600 + i, 640 + i), 0);
        ASSERT_EQ(record(1, 1, now - 100 + i, 640 + i), 0);
    }
    for (const auto& directory : directories_.directories()) ASSERT_TRUE(directory->earliest());
    clock_.advance(600 * quenor::Second);
    ASSERT_EQ(record(1, 4, now + 500, 1000), 0);
    int kept = 0;
    for (const auto& disk : {disk_->root(), other}) {
        const RecordDay day{disk, sourceFolderName(sourceOf(1)), dayName(now + 500)};
        std::error_code error;  // where nothing is left
        for (const auto& file : std::filesystem::directory_iterator(day.folder(), error))
            kept += isRecordFile(file.path().filename()) ? 1 : 0;
    }
    EXPECT_EQ(kept, 4);
}

/// Its earliest recordings were found after the clock had been set back, those of the other disk before.
TEST_F(RecordRoomTest, ComesFromTheEarliestOfAllDisksThoughTheClockHasGoneBack) {
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    startOnTwoDisks();
    for (int i = 0; i < 2; ++i) {  // each camera stays on its disk
        ASSERT_EQ(record(2, 1, now - 100 + i, 640 + i), 0);
        ASSERT_EQ(record(1, 1, now - 200 + i, 640 + i), 0);
    }
    const auto disks = directories_.directories();
    ASSERT_EQ(disks[1]->earliest()->beginTime, now - 100);
    clock_.advance(60 * quenor::Second);
    clock_.setWall(quenor::Clock::wall() - 10 * quenor::MicrosecondsPerHour);
    ASSERT_EQ(disks[0]->earliest()->beginTime, now - 200);
    ASSERT_EQ(record(1, 1, now, 1000), 0);
    EXPECT_EQ(disks[0]->earliest()->beginTime, now - 199);
    EXPECT_EQ(disks[1]->earliest()->beginTime, now - 100);
}

/// A server may refuse a list for a moment, and many newer recordings would go first.
TEST_F(RecordRoomTest, ComesFromACameraThatCouldNotBeListedBefore) {
    start(4, 2);
    ASSERT_EQ(record(1, 2), 0);
    ASSERT_EQ(record(2, 2, Noon + 100), 0);
    disk_->hiddenFolder = sourceFolderName(sourceOf(1));
    EXPECT_EQ(directory()->earliest()->beginTime, Noon + 100);
    disk_->hiddenFolder = "";
    advance(61 * quenor::Second);
    EXPECT_EQ(directory()->earliest()->beginTime, Noon);
}

TEST_F(RecordRoomTest, ComesFromADayThatCouldNotBeReadBefore) {
    start(4, 5);
    ASSERT_EQ(record(1, 2), 0);
    ASSERT_EQ(record(1, 2, Noon + quenor::SecondsPerDay), 0);
    ASSERT_EQ(setRecordsLocked({disk_}, {}, {Noon, Noon}, true), 0);
    clock_.advance(2 * quenor::Second);
    disk_->watch(RecordDay{disk_->root(), sourceFolderName(sourceOf(1)), dayName(Noon)}.index());
    disk_->isUnreadable = true;
    restart();
    EXPECT_EQ(directory()->earliest()->beginTime, Noon + quenor::SecondsPerDay);
    disk_->isUnreadable = false;
    advance(2 * quenor::MicrosecondsPerHour);
    EXPECT_EQ(directory()->earliest()->beginTime, Noon + 1);
}

TEST_F(RecordRoomTest, IsNotMadeBeforeTheDiskKnowsWhatIsKept) {
    start(4, 1);
    for (int camera = 2; camera < 5; ++camera) {
        directories_.setPolicy({sourceOf(camera), 0, false, 7});
        ASSERT_EQ(record(camera, 1), 0);
        EXPECT_THAT(disk_->policies, testing::HasSubstr("7 " + std::to_string(camera) + " cam\n"));
    }
    RecordRetention next;
    clock_.advance(quenor::MicrosecondsPerDay);
    EXPECT_FALSE(next.makesRoom(sourceOf(2)));
    EXPECT_FALSE(next.makesRoom(sourceOf(9)));
    next.remember(*disk_, folder_ / "record");
    EXPECT_FALSE(next.makesRoom(sourceOf(2)));
    EXPECT_EQ(next.outdatedBefore(sourceOf(2), Noon), Noon - 7 * quenor::SecondsPerDay);
}

TEST_F(RecordRoomTest, IsNotTakenFromACameraThatAnotherProgramRecordsNow) {
    start(4, 2);
    ASSERT_EQ(record(1, 2), 0);
    directories_.closePolicy(sourceOf(1));
    RecordDirectories other([this](const DirectorySettings& settings) { return make(settings); });
    other.setPolicy({sourceOf(1), 0, false, 7});
    other.setDirectories({settings_});
    ASSERT_EQ(recordInto(other, 1, 2, Noon + 100), 0);
    ASSERT_EQ(record(2, 1, Noon + 200), Result::RecordNoRoom);
    EXPECT_EQ(count(1), 4);
    for (const auto& each : {directory(), other.directories()[0]}) each->turn(nullptr);
    RecordRetention next;
    next.remember(*disk_, folder_ / "record");
    EXPECT_EQ(next.outdatedBefore(sourceOf(1), Noon), Noon - 7 * quenor::SecondsPerDay);
    other.stop();
}
