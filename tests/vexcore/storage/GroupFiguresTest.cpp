#include "vexcore/storage/GroupFigures.h"

#include <gmock/gmock.h>

#include <condition_variable>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "tests/Await.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/Results.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/playback/RecordSearch.h"

using namespace vexcore;

namespace {

constexpr std::int64_t GiB = 1 << 30;
const TempFolder& folder() {
    static const TempFolder folder;
    return folder;
}

/// Has the room that it is given.
class Directory : public RecordDirectory {
public:
    Directory(const DirectorySettings& settings, std::int64_t total, std::int64_t free)
        : RecordDirectory(settings, std::make_shared<LocalDisk>(folder() / "")), total_(total), free_(free) {}

    bool hasRoom() const override { return free_ > 0; }
    std::int64_t totalSpace() const override { return total_; }
    std::int64_t freeSpace() const override { return free_; }
    FileCounts fileCounts() const override { return {10, 3}; }
    int createFile(const RecordRequest&, RecordPlace&) override { return -1; }

    void fail() { isPrepared_ = false; }

protected:
    bool maintain() override { return isPrepared_ = disk_->check() == Disk::Usable; }
    bool listUnlocked(const RecordDay&, std::vector<OldRecord>&) override { return true; }
    bool erase(const OldRecord&) override { return false; }

private:
    const std::int64_t total_, free_;
};

std::shared_ptr<Directory> makeDirectory(const char* disk, int group, int threshold, std::int64_t total,
                                         std::int64_t free, DiskKind kind = DiskKind::Local) {
    DirectorySettings settings;
    settings.diskName = settings.root = disk;
    settings.kind = kind;
    settings.group = group;
    settings.alarmThreshold = threshold;
    const auto directory = std::make_shared<Directory>(settings, total, free);
    directory->turn(nullptr);
    return directory;
}

/// Remembers the alarms that it hears.
struct Listener : StorageListener {
    void onDiskAlarm(const DiskAlarm& alarm) override {
        const std::lock_guard guard(mutex);
        codes.push_back(alarm.code);
        sources.push_back(alarm.sourceName);
        changed.notify_all();
    }
    void awaitNext(int code) {
        std::unique_lock guard(mutex);
        await("alarm " + std::to_string(code), changed, guard,
              [&] { return std::find(codes.begin(), codes.end(), code) != codes.end(); });
        codes.clear();
    }
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<int> codes;
    std::vector<std::string> sources;
};

}  // namespace

TEST(FullDisks, CountAllDirectoriesOfADiskTogether) {
    const struct {
        int threshold, otherThreshold;
        std::int64_t otherFree;  // beside 5 of 100 GiB, of another 50
        bool isFull;
    } cases[] = {
        {90, 0, 4 * GiB, true},   {0, 90, 4 * GiB, true}, {90, 0, 10 * GiB, false}, {90, 0, 10 * GiB - 1, true},
        {100, 0, 4 * GiB, false}, {100, 0, GiB, true},    {0, 0, 0, false},         {90, 50, 20 * GiB, true}};
    for (const auto& [threshold, otherThreshold, otherFree, isFull] : cases) {
        const DirectoryList all{makeDirectory("/a", 3, threshold, 100 * GiB, 5 * GiB),
                                makeDirectory("/a", 3, otherThreshold, 50 * GiB, otherFree),
                                makeDirectory("/b", 3, 90, GiB, GiB), makeDirectory("/a", 4, 90, GiB, GiB)};
        const auto alarms = findFullDisks(all);
        std::string told;
        for (const auto& alarm : alarms) told += alarm.diskName + std::to_string(alarm.group);
        EXPECT_EQ(told, isFull ? "/a3" : "") << threshold << " " << otherThreshold << " " << otherFree;
    }
    const auto share = makeDirectory("/s", 3, 90, GiB, 0, DiskKind::Share), gone = makeDirectory("/g", 3, 90, GiB, 0);
    gone->fail();
    EXPECT_TRUE(findFullDisks({share, gone}).empty());
}

TEST(FullDisks, AreToldByThemselvesAndAgain) {
    quenor::ClockShift clock;
    Listener listener;
    RecordDirectories directories([](const DirectorySettings&) { return makeDirectory("/a", 0, 90, GiB, 0); });
    directories.setListener(&listener);
    directories.setDirectories({DirectorySettings()});
    clock.advance(61'000'000);  // while an application still sets up its disks, nothing is said
    listener.awaitNext(RecorderAlarm::DiskFull);
    directories.tellFullDisks();
    listener.awaitNext(RecorderAlarm::DiskFull);
}

TEST(DiskAlarms, AreToldAgainWhereSomebodyWantsThat) {
    quenor::ClockShift clock;
    Listener listener;
    const auto card = makeDirectory("/card", 0, 90, GiB, 0, DiskKind::Card);
    const auto turn = [&](std::int64_t seconds) {
        clock.advance(seconds * 1'000'000);
        card->turn(&listener);
        return listener.codes.size();
    };
    EXPECT_EQ(turn(1000), 0U);  // the first turn has found it already
    card->setDiskAlarmInterval(60);
    EXPECT_EQ(turn(1), 1U);
    EXPECT_EQ(turn(59), 1U);
    EXPECT_EQ(turn(1), 2U);
    card->setDiskAlarmInterval(0);
    EXPECT_EQ(turn(1000), 2U);
    DirectorySettings settings = card->settings();
    settings.alarmThreshold = 80;
    card->change(settings);
    EXPECT_EQ(turn(1), 3U) << "another threshold is another question";
    EXPECT_THAT(listener.codes, testing::Each(RecorderAlarm::DiskFull));
    EXPECT_THAT(listener.sources, testing::Each("SDCard"));
}

TEST(DiskAlarms, TellAShareThatIsOutOfReachFromADiskThatFailed) {
    const TempFolder program;
    quenor::Settings::instance().programFolder = program.path();
    DirectorySettings settings;
    for (const DiskKind kind : {DiskKind::Share, DiskKind::Local}) {
        settings.kind = kind;
        settings.diskName = kind == DiskKind::Share ? "me(pw)@//127.0.0.1/videos" : program / "missing";
        settings.root = findRoot(kind, settings.diskName);
        Listener listener;
        makeRecordDirectory(settings)->turn(&listener);
        const int code = kind == DiskKind::Share ? RecorderAlarm::ServerFailed : RecorderAlarm::DiskFailed;
        EXPECT_THAT(listener.codes, testing::ElementsAre(code));
    }
    quenor::Settings::instance().programFolder.clear();
}

TEST(GroupFigures, AddUpWhatWorks) {
    quenor::ClockShift clock;
    clock.advance(300'000'000 - quenor::Clock::steady());  // the recorder has just started
    const DirectoryList all{makeDirectory("/a", 1, 0, 100, 30), makeDirectory("/b", 1, 0, 50, 5),
                            makeDirectory("/c", 2, 0, 1000, 1000), makeDirectory("/d", 1, 0, 1000, 1000)};
    static_cast<Directory&>(*all[3]).fail();
    for (const auto& directory : all) directory->countWritten(601'000'000, 0);
    clock.advance(601'000'000);
    for (const auto& directory : all) directory->countWritten(0, 0);
    GroupFigures sum;
    ASSERT_EQ(sumUpGroup(all, 1, sum), 0);
    EXPECT_EQ(sum.space, 150);
    EXPECT_EQ(sum.free, 35);
    EXPECT_NEAR(static_cast<double>(sum.speed), 2e6, 1e5);
    EXPECT_EQ(sum.files, 20);
    EXPECT_EQ(sum.freeFiles, 6);
    EXPECT_EQ(disksOf(all, 1).size(), 2U);
    EXPECT_TRUE(containsDirs(all, {"/a", "/c"}));
    EXPECT_FALSE(containsDirs(all, {"/a", "/x"}));
    EXPECT_EQ(sumUpGroup(all, 3, sum), Result::RecordNoDirectory);
    EXPECT_EQ(sum.space, 0);
}

TEST(RecordDirectories, AllowADiskNoMoreForCamerasThatAreClosed) {
    quenor::ClockShift clock;
    std::shared_ptr<Directory> directory;
    Listener listener;
    RecordDirectories all(
        [&](const DirectorySettings& settings) { return directory = std::make_shared<Directory>(settings, GiB, GiB); });
    all.setListener(&listener);
    for (int camera = 0; camera < 30; ++camera) {
        all.setPolicy({{"gate", "10.0.0.5", camera}});
        if (camera > 0) all.closePolicy({"gate", "10.0.0.5", camera});
    }
    DirectorySettings settings;
    settings.root = settings.diskName = folder() / "";
    all.setDirectories({settings});
    listener.awaitNext(RecorderAlarm::DiskWorks);
    for (int i = 0; i < 5; ++i) directory->countWritten(0, 4 * quenor::Second);
    clock.advance(601 * quenor::Second);
    directory->countWritten(0, 0);
    directory->turn(&listener);
    const std::lock_guard guard(listener.mutex);
    EXPECT_THAT(listener.codes, testing::ElementsAre(RecorderAlarm::DiskFailed));
}

TEST(MemoryCard, IsAFolderThatRecordingsNeverFill) {
    /// A card of 300 MiB and a little more.
    class Card : public LocalDisk {
    public:
        using LocalDisk::LocalDisk;
        bool space(quenor::DiskSpace& space) override {
            space.total = space.free = (300 << 20) + 12 * TestRecorder::FileSize;
            return true;
        }
    };
    const TempFolder card;
    const RecordDirInfo named = [&] {
        RecordDirInfo info;
        info.setDiskType(2);
        info.setDiskName((card / "").c_str());
        info.setEnableFlag(true);
        return info;
    }();
    DirectorySettings settings;
    ASSERT_TRUE(toSettings(named, settings));
    EXPECT_NE(makeRecordDirectory(settings), nullptr);
    settings.fileSize = TestRecorder::FileSize;
    for (const std::int64_t usable : {std::int64_t{0}, GiB, 6 * TestRecorder::FileSize}) {
        settings.usableSpace = usable;
        IndexedDirectory directory(settings, std::make_shared<Card>(card / ""));
        directory.turn(nullptr);
        EXPECT_EQ(directory.fileCounts().all, usable == 0 || usable == GiB ? 11 : 5) << usable;
    }
}
