#include "vexcore/storage/IndexedDirectory.h"

#include <sys/fsuid.h>

#include <filesystem>
#include <fstream>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/vexcore/storage/BusyDisk.h"
#include "tests/vexcore/storage/RecordTree.h"
#include "tests/vexcore/storage/TestCamera.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/archive/RecordRepair.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/playback/RecordPlayback.h"

using namespace vexcore;

namespace {

class IndexedDirectoryTest : public RecordTree {
protected:
    IndexedDirectoryTest() { EXPECT_EQ(busy_->check(), Disk::Usable); }

    void record(RecordWriter& writer, int seconds) {
        for (int i = 0; i < seconds; ++i) {
            auto second = camera_.next();
            second.stretch.alarms.add(1, 2);
            EXPECT_EQ(writer.write(second.bytes(), second.stretch), 0);
        }
    }
    /// Which seconds the index tells of.
    std::vector<int> told() {
        std::vector<int> seconds;
        const auto entries = index()->read();
        for (const IndexEntry& entry : *entries) {
            for (const IndexItem& item : entry.items)
                seconds.push_back(static_cast<int>(entry.head.beginTime + item.time - Noon));
        }
        return seconds;
    }
    std::shared_ptr<DayIndex> index() { return DayIndex::of(disk_, place(Noon).day); }

    const std::shared_ptr<BusyDisk> busy_ = std::make_shared<BusyDisk>(disk_->root());
    TestCamera camera_{Noon};
};

}  // namespace

/// Its recordings can't make room for this one's. That's no disk that is full.
TEST_F(IndexedDirectoryTest, HasFailedWhereAnotherUserHasRecorded) {
    namespace fs = std::filesystem;
    DirectorySettings settings;
    settings.fileSize = 1 << 20;
    settings.usableSpace = 10 << 20;
    const auto isUsable = [&] {
        IndexedDirectory directory(settings, disk_);
        directory.turn(nullptr);
        return directory.isUsable();
    };
    EXPECT_TRUE(isUsable());
    fs::permissions(folder_.path(), fs::perms::all);
    for (const auto& file : fs::directory_iterator(folder_ / "record/empty"))
        fs::permissions(file.path(), fs::perms::owner_read | fs::perms::group_read | fs::perms::others_read);
    const int user = setfsuid(65534);  // root may write everything
    EXPECT_FALSE(isUsable());
    setfsuid(user);
    EXPECT_EQ(disk_->state(), Disk::Usable);
}

/// A recorder writes down its last second when it ends.
TEST_F(IndexedDirectoryTest, GoesOnBehindAllOfAFileThatIsJustEnding) {
    DirectorySettings settings;
    settings.root = busy_->root();
    settings.usableSpace = 100 << 20;
    settings.fileSize = 8 << 20;
    IndexedDirectory directory(settings, busy_);
    directory.turn(nullptr);
    RecordWriter first(prepared(Noon));
    ASSERT_EQ(first.open(), 0);
    record(first, 5);
    busy_->onOpening(".ts", FileUse::Alone, [&] { first.close(); });
    RecordPlace next;
    ASSERT_EQ(directory.createFile({*parseSourceFolder(source_), Noon + 5, 8, 0, {640, 480, 1}, true}, next), 0);
    RecordWriter later(next);
    ASSERT_EQ(later.open(), 0);
    record(later, 5);
    EXPECT_TRUE(later.close());
    EXPECT_TRUE(busy_->awaitOther());
    EXPECT_EQ(told(), (std::vector{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}));
}

TEST_F(IndexedDirectoryTest, KeepsWhatIsLockedWhileAnIndexIsWrittenAnew) {
    for (const int begin : {0, 100}) {
        RecordWriter writer(prepared(Noon + begin));
        ASSERT_EQ(writer.open(), 0);
        camera_.setTime(Noon + begin);
        record(writer, 3);
    }
    const std::string first = index()->read()->front().head.fileName;
    ASSERT_TRUE(index()->erase(first));
    ASSERT_NE(disk_->open(place(Noon).day.lockMark(), FileUse::Append), nullptr);
    int locked = 0;
    busy_->onOpening(first, FileUse::Read, [&] { index()->setLocked({Noon + 101, Noon + 102}, true, locked); });
    const auto repair = [&] {
        return repairDay(busy_, place(Noon).day, [](const std::string&) { ADD_FAILURE() << "it holds pictures"; });
    };
    EXPECT_FALSE(repair());
    EXPECT_TRUE(busy_->awaitOther());
    EXPECT_TRUE(repair());
    EXPECT_EQ(told(), (std::vector{0, 1, 2, 100, 101, 102}));
    EXPECT_GT(locked, 0);
    EXPECT_TRUE(index()->read()->back().isLocked());
}

TEST_F(IndexedDirectoryTest, GetsRoomBackFromAClearedDeviceThoughItsDiskIsSlow) {
    struct Slow : LocalDisk {
        using LocalDisk::LocalDisk;
        bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
            clock.advance(quenor::Second);
            return LocalDisk::list(folder, entries);
        }
        quenor::ClockShift clock;
    };
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    record(writer, 3);
    writer.close();
    ASSERT_EQ(clearDevice({disk_}, "dev_1"), 0);
    DirectorySettings settings;
    settings.fileSize = 8 << 20;
    settings.usableSpace = 100 << 20;
    IndexedDirectory directory(settings, std::make_shared<Slow>(disk_->root()));
    for (int i = 0; i < 3; ++i) directory.turn(nullptr);
    EXPECT_FALSE(std::filesystem::exists(place(Noon).day.sourceFolder() + "_move"));
}

/// A full disk may have no room for the mark of the day.
TEST_F(IndexedDirectoryTest, TakesWhatNoIndexTellsOfForEvidenceWhereTheRestIs) {
    for (const int begin : {0, 100}) {
        RecordWriter writer(prepared(Noon + begin));
        ASSERT_EQ(writer.open(), 0);
        camera_.setTime(Noon + begin);
        record(writer, 3);
    }
    int locked = 0;
    ASSERT_TRUE(index()->setLocked({Noon}, true, locked));
    ASSERT_TRUE(index()->erase(index()->read()->front().head.fileName));
    EXPECT_TRUE(repairDay(disk_, place(Noon).day, [](const std::string&) { ADD_FAILURE() << "it holds pictures"; }));
    EXPECT_TRUE(index()->read()->front().isLocked());
    ASSERT_NE(disk_->open(place(Noon).day.lockMark(), FileUse::Append), nullptr);  // as the reader wants it
}

/// As after a power cut, when the last file has gone.
TEST_F(IndexedDirectoryTest, IsWrittenAnewByTwoProgramsAtATime) {
    for (const int begin : {0, 100}) {
        RecordWriter writer(prepared(Noon + begin));
        ASSERT_EQ(writer.open(), 0);
        camera_.setTime(Noon + begin);
        record(writer, 3);
    }
    ASSERT_TRUE(disk_->remove(index()->path()));
    std::ofstream(index()->path() + ".new") << "what a program left that was killed";
    const auto giveBack = [](const std::string&) { ADD_FAILURE() << "it holds pictures"; };
    const RecordDay day = place(Noon).day;
    RecordDay same = day;  // for another program, which is one here by another name of the folder
    same.root = folder_ / ".";
    BusyDisk other(same.root);
    ASSERT_EQ(other.check(), Disk::Usable);
    std::promise<void> isDone;
    other.onOpening(recordFileName(source_, Noon + 100), FileUse::Read, [&] { isDone.get_future().wait(); });
    busy_->onOpening(recordFileName(source_, Noon), FileUse::Read, [&] {
        repairDay({std::shared_ptr<void>(), &other}, same, giveBack);
    });
    repairDay(busy_, day, giveBack);
    isDone.set_value();
    EXPECT_TRUE(busy_->awaitOther());
    EXPECT_TRUE(other.awaitOther());
    EXPECT_EQ(told(), (std::vector{0, 1, 2, 100, 101, 102}));
    std::vector<quenor::FolderEntry> files;
    ASSERT_TRUE(disk_->list(day.folder(), files));
    EXPECT_EQ(files.size(), 3);
}

/// As a power cut may leave one.
TEST_F(IndexedDirectoryTest, GoesOnBesideABadSector) {
    constexpr int Seconds = 800;
    const struct {
        const char* what;
        bool isInIndex;
        std::int64_t place;  // in the recording, from its end on
        bool goesOn;         // in the same file
        int alarms;          // seconds whose alarms are known, at least
    } cases[] = {{"in a recording", false, -20'000, true, Seconds},
                 {"behind its end", false, 0, false, Seconds},
                 {"in an index", true, 4096, true, 400},
                 {"at the begin of an index", true, 0, true, 0}};
    DirectorySettings settings;
    settings.root = busy_->root();
    settings.usableSpace = 100 << 20;
    settings.fileSize = 8 << 20;
    quenor::ClockShift clock;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const std::int64_t begin = Noon + (&c - cases) * quenor::SecondsPerDay;
        camera_.setTime(begin);
        const RecordPlace first = prepared(begin);
        const auto index = DayIndex::of(disk_, first.day);
        {
            RecordWriter writer(first);
            ASSERT_EQ(writer.open(), 0);
            for (int i = 0; i < Seconds; ++i) {
                record(writer, 1);
                clock.advance(quenor::Second);  // so that there are checksums
            }
        }
        const IndexEntry entry = index->read()->back();
        const std::string end(IndexCheckLength, '\xFF');  // the last checksum didn't get through
        ASSERT_TRUE(disk_->open(index->path(), FileUse::Change)->write(end.data(), end.size(), entry.checks.back()));
        const std::int64_t place = c.isInIndex ? c.place : entry.dataSize() + c.place;
        const quenor::DiskFault fault(c.isInIndex ? index->path() : first.path(), quenor::DiskFault::BadBlock,
                                      place / 4096 * 4096);

        IndexedDirectory directory(settings, busy_);
        directory.turn(nullptr);
        ASSERT_TRUE(directory.isUsable());
        RecordPlace next;
        const RecordRequest request{*parseSourceFolder(source_), begin + Seconds, 8, 0, {640, 480, 1}, true};
        ASSERT_EQ(directory.createFile(request, next), 0);
        EXPECT_EQ(next.entry.has_value(), c.goesOn);
        RecordWriter writer(next);
        ASSERT_EQ(writer.open(), 0);
        record(writer, 2);
        EXPECT_TRUE(writer.close());
        int seconds = 0, alarms = 0;
        const auto entries = index->read();
        for (const IndexEntry& known : *entries) {
            for (const IndexItem& item : known.items) {
                seconds += item.duration;
                alarms += item.alarms.contains(1, 2) ? 1 : 0;
            }
        }
        EXPECT_EQ(seconds, Seconds + 2);
        EXPECT_GE(alarms, c.alarms);
    }
}

TEST_F(IndexedDirectoryTest, LetsAFilePlayWhileItsEndIsLookedFor) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    record(writer, 5);
    writer.close();
    busy_->onOpening(".ts", FileUse::Read, [&] {
        RecordPlayback playback;
        EXPECT_EQ(playback.open({disk_}, *parseSourceFolder(source_), {Noon}), 0);
    });
    EXPECT_TRUE(repairDay(busy_, place(Noon).day, [](const std::string&) { ADD_FAILURE() << "it holds pictures"; }));
    EXPECT_TRUE(busy_->awaitOther());
}

/// Two programs may record a camera, and one of them begin anew.
TEST_F(IndexedDirectoryTest, LosesNothingOfAFileThatIsRecordedWhileItsDayIsRepaired) {
    RecordWriter lasting(prepared(Noon));
    ASSERT_EQ(lasting.open(), 0);
    record(lasting, 5);
    RecordWriter ended(prepared(Noon + 5));
    ASSERT_EQ(ended.open(), 0);
    record(ended, 5);
    ended.close();
    record(lasting, 3);
    repairDay(busy_, place(Noon).day, [](const std::string&) { ADD_FAILURE() << "it holds pictures"; });
    record(lasting, 5);
    EXPECT_TRUE(lasting.close());
    EXPECT_EQ(told(), (std::vector{0, 1, 2, 3, 4, 10, 11, 12, 13, 14, 15, 16, 17, 5, 6, 7, 8, 9}));
}

TEST_F(IndexedDirectoryTest, LosesNothingThatBeginsWhileADamagedIndexIsReplaced) {
    for (const bool isMoved : {true, false}) {
        const std::int64_t noon = Noon + (isMoved ? 0 : 86'400);
        const RecordDay day = place(noon).day;
        RecordWriter writer(prepared(noon));
        std::ofstream(day.index(), std::ios::in) << std::string(1000, 'x');
        camera_.setTime(noon);
        const auto begin = [&] {
            ASSERT_EQ(writer.open(), 0);
            record(writer, 3);
        };
        isMoved ? busy_->onMoving(".index", begin) : busy_->onOpening(".index", FileUse::Change, begin);
        repairDay(busy_, day, [](const std::string&) {});
        if (!busy_->awaitOther()) begin();
        record(writer, 3);
        EXPECT_TRUE(writer.close());
        const auto entries = DayIndex::of(disk_, day)->read();
        ASSERT_EQ(entries->size(), 1);
        EXPECT_EQ(entries->front().endTime(), noon + 6);
        EXPECT_EQ(entries->front().items.size(), 6);
    }
}

/// To read what a day's files tell takes minutes, and nobody looks at a day again whose index is sound.
TEST_F(IndexedDirectoryTest, IsFoundDamagedUntilItTellsOfItsFilesAgain) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    record(writer, 5);
    ASSERT_TRUE(writer.close());
    std::ofstream(place(Noon).day.index(), std::ios::in) << std::string(1000, 'x');
    const auto repair = [&] {
        return repairDay(disk_, place(Noon).day, [](const std::string&) { ADD_FAILURE() << "it holds pictures"; });
    };
    auto player = disk_->open(writer.place().path(), FileUse::Play);
    repair();
    EXPECT_EQ(index()->health(), DayIndex::Health::Damaged);
    player = nullptr;
    EXPECT_TRUE(repair());
    EXPECT_EQ(told(), (std::vector{0, 1, 2, 3, 4}));
    EXPECT_TRUE(disk_->remove(index()->path() + ".damaged"));
}

/// Otherwise nobody would look after the disk for minutes, where it holds months of hundreds of cameras.
TEST_F(IndexedDirectoryTest, IsTidiedAFewCamerasAtATimeWhereThatTakesLong) {
    struct SlowDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
            if (folder.ends_with("2024-01-01")) clock.advance(quenor::Second);
            return LocalDisk::list(folder, entries);
        }
        quenor::ClockShift clock;
    };
    constexpr int cameras = 10;
    for (int camera = 1; camera <= cameras; ++camera) {
        const RecordDay empty{disk_->root(), sourceFolderName({"cam", "10.0.0.5", camera}), "2024-01-01"};
        ASSERT_TRUE(disk_->makeFolder(empty.folder()));
    }
    DirectorySettings settings;
    settings.fileSize = 1 << 20;
    settings.usableSpace = 10 << 20;
    IndexedDirectory directory(settings, std::make_shared<SlowDisk>(disk_->root()));
    const auto countLeft = [&] {
        std::vector<std::string> left;
        listSources(*disk_, {}, left);
        return left.size();
    };
    directory.turn(nullptr);
    EXPECT_GT(countLeft(), 0);
    EXPECT_LT(countLeft(), cameras);
    for (int i = 0; i < cameras; ++i) directory.turn(nullptr);
    EXPECT_EQ(countLeft(), 0);
}

TEST_F(IndexedDirectoryTest, IsMadeOnceWhenTwoProgramsNeedIt) {
    const RecordDay day = place(Noon).day;
    ASSERT_TRUE(disk_->makeFolder(day.folder()));
    DayIndex one(busy_, day.index()), other(disk_, day.index());
    DayIndex::Place entry;
    busy_->onOpening(".index", FileUse::Change,
                     [&] { EXPECT_TRUE(other.create() && other.addEntry(place(Noon).head, entry)); });
    EXPECT_TRUE(one.create());
    EXPECT_TRUE(busy_->awaitOther());
    EXPECT_EQ(one.read()->size(), 1);
    ASSERT_TRUE(disk_->remove(day.index()));
}
