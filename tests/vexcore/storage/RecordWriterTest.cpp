#include "vexcore/Results.h"
#include "vexcore/storage/RecordWriter.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <utility>
#include <vector>

#include "platform/Clock.h"
#include "platform/DiskFault.h"
#include "platform/TimeUnits.h"
#include "tests/vexcore/storage/RecordTree.h"
#include "tests/vexcore/storage/TestCamera.h"
#include "vexcore/archive/RecordRepair.h"
#include "vexcore/media/TransportReader.h"

using namespace vexcore;

namespace {

class RecordWriterTest : public RecordTree {
protected:
    int record(RecordWriter& writer, int seconds) {
        int result = 0;
        for (int i = 0; i < seconds && result == 0; ++i) {
            const auto second = camera_.next();
            result = writer.write(second.bytes(), second.stretch);
        }
        return result;
    }
    bool repair() {
        return repairDay(disk_, place(Noon).day, [this](const std::string& name) { givenBack_ += name; });
    }
    const IndexEntry lastEntry() {
        const auto entries = DayIndex::of(disk_, place(Noon).day)->read();
        return entries == nullptr || entries->empty() ? IndexEntry() : entries->back();
    }

    TestCamera camera_{Noon};
    std::string givenBack_;
};

/// A stick that takes so many bytes a second, in the order in which it gets them.
class Stick : public LocalDisk {
public:
    Stick(std::string root, std::int64_t speed) : LocalDisk(std::move(root)), speed_(speed) {}
    std::int64_t longestSync() const { return longestSync_; }

    std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
        auto file = LocalDisk::open(path, use);
        if (file == nullptr || !isRecordFile(std::filesystem::path(path).filename())) return file;
        return std::make_unique<Recording>(*this, std::move(file));
    }

private:
    class Recording : public DiskFile {
    public:
        Recording(Stick& stick, std::unique_ptr<DiskFile> file) : stick_(stick), file_(std::move(file)) {}
        std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) override {
            return file_->read(buffer, length, offset);
        }
        bool write(const void* data, std::size_t length, std::int64_t offset) override {
            inMemory_ += static_cast<std::int64_t>(length);
            return file_->write(data, length, offset);
        }
        void beginSync(std::int64_t, std::int64_t length) override {
            stick_.take(length);
            inMemory_ -= length;
        }
        bool sync() override {
            stick_.take(std::exchange(inMemory_, 0));
            stick_.longestSync_ = std::max(stick_.longestSync_, stick_.busyUntil_ - quenor::Clock::steady());
            return true;
        }
        std::int64_t length() override { return file_->length(); }

    private:
        Stick& stick_;
        const std::unique_ptr<DiskFile> file_;
        std::int64_t inMemory_ = 0;
    };
    void take(std::int64_t bytes) {
        busyUntil_ = std::max(busyUntil_, quenor::Clock::steady()) + bytes * quenor::Second / speed_;
    }

    const std::int64_t speed_;
    std::int64_t busyUntil_ = 0, longestSync_ = 0;
};

}  // namespace

/// Of 10 MB/s, for 24 cameras that send nearly as much; all is a hundredth of that here. Each minute a camera waits
/// for two syncs, of its pictures and of its index, and more than three seconds count as a slow write.
TEST(RecordWriter, WaitsNotLongForASlowStickThatKeepsUp) {
    constexpr int cameras = 24, interval = 2;
    constexpr std::int64_t noon = 1'704'110'400;
    const TempFolder folder;
    const auto stick = std::make_shared<Stick>(folder / "", 100'000);
    const std::string group(interval * 92'000 / cameras, 'x');
    quenor::ClockShift clock;
    std::vector<std::unique_ptr<RecordWriter>> writers;
    for (int i = 0; i < cameras; ++i) {
        const std::string source = "dev_1_10.0.0.5_" + std::to_string(i);
        RecordPlace place{stick, {stick->root(), source, dayName(noon)}, {}, (128 << 20) / 100, true, {}};
        place.head = {recordFileName(source, noon, i), noon, 8, 0, 640, 480, 1, 3};
        ASSERT_TRUE(stick->makeFolder(place.day.folder()) && stick->clear(place.path(), place.sizeLimit));
        ASSERT_TRUE(DayIndex::of(stick, place.day)->create());
        writers.push_back(std::make_unique<RecordWriter>(place));
        ASSERT_EQ(writers.back()->open(), 0);
    }
    const auto size = static_cast<std::int64_t>(group.size());
    for (int second = 0; second < 120; second += interval) {
        for (const auto& writer : writers) {
            const RecordStretch stretch{noon + second, interval, size, true, true, false, {}};
            ASSERT_EQ(writer->write(bytesOf(group.data(), group.size()), stretch), 0);
            clock.advance(interval * quenor::Second / cameras);
        }
    }
    EXPECT_GT(stick->longestSync(), 0);
    EXPECT_LT(stick->longestSync(), 1.5 * quenor::Second);
}

TEST_F(RecordWriterTest, WritesWhatOthersRead) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 10), 0);
    camera_.setTime(Noon + 40);
    ASSERT_EQ(record(writer, 10), 0);
    writer.close();
    const std::string list = runRecords("list", disk_->root());
    EXPECT_TRUE(list.starts_with("dev_1_10.0.0.5_3_20240101120000.ts 20240101120000 20240101120050 ")) << list;
    EXPECT_TRUE(list.ends_with(" 20 0\n")) << list;
}

/// What lies beyond the seconds that an item tells is neither locked nor found.
TEST_F(RecordWriterTest, TellsOfEachSecondThoughKeyPicturesAreRare) {
    struct Camera {
        const char* name;
        int writes, inSeconds;
    };
    for (const Camera& camera : {Camera{"usual", 1, 3}, Camera{"with very large pictures", 4, 1}}) {
        SCOPED_TRACE(camera.name);
        const std::int64_t begin = Noon + camera.writes * 100;
        RecordWriter writer(prepared(begin));
        ASSERT_EQ(writer.open(), 0);
        for (int i = 0; i * camera.inSeconds < 9 * camera.writes; ++i) {
            const int length = camera.inSeconds / camera.writes;  // less than half a second counts as none
            TestCamera::Second part = camera_.next();
            part.stretch = {
                begin + i * camera.inSeconds / camera.writes, length, part.stretch.size, true, i == 0, false, {}};
            ASSERT_EQ(writer.write(part.bytes(), part.stretch), 0);
        }
        writer.close();
        std::vector<int> told;
        for (const IndexItem& item : lastEntry().items) {
            for (int i = 0; i < item.duration; ++i) told.push_back(item.time + i);
        }
        told.resize(8);  // the last second may count as less than half
        EXPECT_EQ(told, (std::vector{0, 1, 2, 3, 4, 5, 6, 7}));
    }
}

/// Where no index tells of a gap, a file that had one would count as recorded all the time.
TEST_F(RecordWriterTest, EndsAFileWithoutIndexAtAGap) {
    RecordPlace plain = place(Noon);
    plain.hasIndex = false;
    RecordWriter writer(plain);
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 10), 0);
    camera_.setTime(Noon + 9 + 14);
    EXPECT_EQ(record(writer, 1), 0);
    camera_.setTime(Noon + 23 + 15);
    EXPECT_EQ(record(writer, 1), Result::RecordFileFull);
    writer.close();
    EXPECT_TRUE(disk_->remove(plain.path()));
}

TEST_F(RecordWriterTest, RefusesWhatNeedsAnotherFile) {
    RecordPlace small = prepared(Noon);
    small.sizeLimit = 100'000;
    RecordWriter writer(small);
    ASSERT_EQ(writer.open(), 0);
    EXPECT_EQ(record(writer, 100), Result::RecordFileFull);
    EXPECT_LT(lastEntry().dataSize(), 100'000);
    camera_.setTime(Noon - 10);
    EXPECT_EQ(record(writer, 1), Result::RecordFileFull);
    RecordWriter other(prepared(Noon + 100));
    ASSERT_EQ(other.open(), 0);
    EXPECT_EQ(record(other, 1), Result::RecordTimeWentBack);
    camera_.setTime(Noon + 100);
    EXPECT_EQ(record(other, 1), 0);
}

TEST_F(RecordWriterTest, GoesOnWhereAKilledRecorderStopped) {
    const RecordPlace first = prepared(Noon);
    {
        // Nobody closes this one: the index lacks the last second and its checksum.
        auto* killed = new RecordWriter(first);
        ASSERT_EQ(killed->open(), 0);
        ASSERT_EQ(record(*killed, 5), 0);
        EXPECT_TRUE(repair());
        EXPECT_EQ(lastEntry().items.size(), 4);  // still recorded, so nobody touches it
        const TempFolder copy;
        std::filesystem::copy(folder_ / "record", copy / "record", std::filesystem::copy_options::recursive);
        killed->close();
        delete killed;
        std::filesystem::remove_all(folder_ / "record");
        std::filesystem::copy(copy / "record", folder_ / "record", std::filesystem::copy_options::recursive);
    }
    ASSERT_TRUE(repair());
    EXPECT_EQ(lastEntry().items.size(), 5);
    EXPECT_EQ(lastEntry().endTime(), Noon + 5);
    RecordPlace next = first;
    next.entry = lastEntry();
    RecordWriter writer(next);
    ASSERT_EQ(writer.open(), 0);
    camera_.setTime(Noon + 65);
    ASSERT_EQ(record(writer, 5), 0);
    writer.close();
    EXPECT_EQ(lastEntry().items.size(), 10);
    EXPECT_EQ(lastEntry().items[5].time, 65);
}

/// As after a disk that answered late, or when two programs record the same camera.
TEST_F(RecordWriterTest, GoesOnBesideALaterEntry) {
    RecordWriter writer(prepared(Noon)), other(prepared(Noon + 1000));
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 5), 0);
    ASSERT_EQ(other.open(), 0);
    for (int i = 0; i < 300; ++i) {
        camera_.setTime(Noon + 5 + i);
        ASSERT_EQ(record(writer, 1), 0);
        camera_.setTime(Noon + 1000 + i);
        ASSERT_EQ(record(other, 1), 0);
    }
    EXPECT_TRUE(writer.close());
    EXPECT_TRUE(other.close());
    const auto entries = DayIndex::of(disk_, writer.place().day)->read();
    ASSERT_EQ(entries->size(), 2);
    EXPECT_EQ(entries->front().head.beginTime, Noon);  // they keep the order in which they began
    EXPECT_EQ(entries->front().endTime(), Noon + 305);
    EXPECT_EQ(entries->back().endTime(), Noon + 1300);
    EXPECT_EQ(std::filesystem::file_size(writer.place().day.index()), DayIndex::FreshLength);
}

TEST_F(RecordWriterTest, IsSeenByAnotherProgramAtOnce) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 5), 0);
    const std::string path = writer.place().day.index();
    // Two changes within a few milliseconds leave the same time.
    const auto time = std::filesystem::file_time_type::clock::now() + std::chrono::hours(1);
    std::filesystem::last_write_time(path, time);
    DayIndex other(disk_, path);
    EXPECT_EQ(other.read()->back().endTime(), Noon + 4);
    EXPECT_TRUE(writer.close());
    std::filesystem::last_write_time(path, time);
    EXPECT_EQ(other.read()->back().endTime(), Noon + 5);
}

/// A write that failed half way leaves what nobody can read.
TEST_F(RecordWriterTest, BeginsBehindWhatCanNotBeRead) {
    RecordWriter writer(prepared(Noon)), other(prepared(Noon + 1000));
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 5), 0);
    const auto index = DayIndex::of(disk_, writer.place().day);
    const std::size_t end = index->read()->back().end;
    const std::string rest("\x14\x07\x10\0", 4);  // an item that lacks what it says of alarms
    ASSERT_TRUE(disk_->open(index->path(), FileUse::Change)->write(rest.data(), rest.size(), end));
    ASSERT_EQ(other.open(), 0);
    camera_.setTime(Noon + 1000);
    ASSERT_EQ(record(other, 5), 0);
    EXPECT_TRUE(writer.close());
    EXPECT_TRUE(other.close());
    EXPECT_EQ(index->read()->front().endTime(), Noon + 5);
    EXPECT_EQ(index->read()->back().endTime(), Noon + 1005);
}

TEST_F(RecordWriterTest, GoesOnWhenThereAreDescriptorsAgain) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 5), 0);
    auto next = camera_.next();
    next.stretch.isLocked = true;
    rlimit limit;
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &limit), 0);
    const rlimit none{0, limit.rlim_max};
    for (int i = 0; i < 2; ++i) {
        setrlimit(RLIMIT_NOFILE, &none);
        const int result = writer.write(next.bytes(), next.stretch);
        setrlimit(RLIMIT_NOFILE, &limit);
        ASSERT_EQ(result, Result::RecordIndexOpenFailed);
        next.stretch.isLocked = false;
    }
    ASSERT_EQ(writer.write(next.bytes(), next.stretch), 0);
    ASSERT_EQ(record(writer, 5), 0);
    writer.close();
    EXPECT_EQ(lastEntry().items.size(), 11);
    EXPECT_EQ(lastEntry().endTime(), Noon + 11);
}

TEST_F(RecordWriterTest, FindsRecordingsWithoutAnIndex) {
    for (const int begin : {0, 100, 200}) {
        camera_.setTime(Noon + begin);
        RecordWriter writer(prepared(Noon + begin));
        ASSERT_EQ(writer.open(), 0);
        ASSERT_EQ(record(writer, 10), 0);
    }
    const RecordPlace empty = prepared(Noon + 300);
    const std::string before = runRecords("list", disk_->root());
    const std::string index = place(Noon).day.index();

    const auto damage = [&](int kind) {
        std::fstream file(index, std::ios::in | std::ios::out | std::ios::binary);
        const std::string zeros(kind == 1 ? 512 << 10 : 40, '\0');
        if (kind > 0) file.seekp(kind == 1 ? 0 : 150).write(zeros.data(), zeros.size());
        if (kind == 0) std::filesystem::remove(index);
    };
    for (int kind = 0; kind < 3; ++kind) {
        damage(kind);
        givenBack_.clear();
        ASSERT_TRUE(repair()) << kind;
        EXPECT_EQ(givenBack_, empty.head.fileName) << kind;
        EXPECT_EQ(runRecords("list", disk_->root()), before) << kind;
    }
    std::filesystem::remove(empty.path());
}

/// A full file is followed by one that begins with whatever picture is next, and gets no key picture when its
/// disk fails soon.
TEST_F(RecordWriterTest, KnowsTheTimeOfPicturesBeforeTheFirstKeyPicture) {
    const auto tell = [&] {
        std::string text;
        for (const IndexItem& item : lastEntry().items)
            text += (item.isKey ? " key " : " ") + std::to_string(item.time) + "+" + std::to_string(item.duration);
        return text;
    };
    const std::pair<int, const char*> files[] = {{7, " 0+3 3+3 6+1 key 7+3"}, {-1, " 0+3 3+3 6+3 9+1"}};
    for (const auto& [key, items] : files) {
        SCOPED_TRACE(items);
        const RecordPlace place = prepared(camera_.time());
        {
            RecordWriter writer(place);
            ASSERT_EQ(writer.open(), 0);
            for (int i = 0; i < 10; ++i) {
                const auto second = camera_.next(i == key);
                ASSERT_EQ(writer.write(second.bytes(), second.stretch), 0);
            }
        }
        EXPECT_EQ(tell(), items);
        std::filesystem::remove(place.day.index());
        ASSERT_TRUE(repair());
        EXPECT_EQ(tell(), items);
    }
}

/// As when others take the last descriptors for a moment.
TEST_F(RecordWriterTest, KeepsWhatADamagedIndexSaysOfAFileThatCannotBeOpened) {
    struct RefusingDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
            return path == refused && use == FileUse::Read ? nullptr : LocalDisk::open(path, use);
        }
        std::string refused;
    };
    for (const std::int64_t begin : {Noon, Noon + 100}) {
        camera_.setTime(begin);
        RecordWriter writer(prepared(begin));
        ASSERT_EQ(writer.open(), 0);
        ASSERT_EQ(record(writer, 5), 0);
    }
    const RecordDay day = place(Noon).day;
    const IndexEntry first = DayIndex::of(disk_, day)->read()->front();
    std::fstream(day.index(IndexKind::Main), std::ios::in | std::ios::out).seekp(first.checks.back() + 4).put('x');
    const auto disk = std::make_shared<RefusingDisk>(disk_->root());
    ASSERT_EQ(disk->check(), Disk::Usable);
    disk->refused = day.file(first.head.fileName);
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(repairDay(disk, day, [](const std::string&) {}));
        const auto entries = DayIndex::of(disk_, day)->read();
        ASSERT_TRUE(entries != nullptr && entries->size() == 2);
        EXPECT_EQ(entries->front().dataSize(), first.dataSize());
        EXPECT_EQ(entries->front().isBroken, !disk->refused.empty());
        disk->refused.clear();
    }
}

TEST_F(RecordWriterTest, FindsRecordingsWithDamagedPackets) {
    const RecordPlace first = prepared(Noon);
    {
        RecordWriter writer(first);
        ASSERT_EQ(writer.open(), 0);
        ASSERT_EQ(record(writer, 10), 0);
    }
    const std::int64_t size = lastEntry().dataSize();
    std::fstream file(first.path(), std::ios::in | std::ios::out | std::ios::binary);
    for (const int packet : {0, 50}) file.seekp(packet * 188).put('x').flush();
    std::filesystem::remove(first.day.index());
    ASSERT_TRUE(repair());
    EXPECT_EQ(givenBack_, "");
    EXPECT_EQ(lastEntry().dataSize(), size);
    EXPECT_NEAR(lastEntry().endTime(), Noon + 10, 2);  // the first picture that is whole counts as the first one
    std::filesystem::remove_all(first.day.sourceFolder());
}

/// Its first pictures build on a key picture in the file before.
TEST_F(RecordWriterTest, FindsTheTimesOfAFileThatBeginsWithoutAKeyPicture) {
    for (const int gap : {6, 7200}) {  // the power may be away for hours
        const std::int64_t begin = camera_.time();
        const RecordPlace first = prepared(begin);
        {
            RecordWriter writer(first);
            ASSERT_EQ(writer.open(), 0);
            TestCamera::Second second = camera_.next();
            TransportReader reader;
            TransportFrame key;
            Bytes packets = second.bytes();
            ASSERT_TRUE(reader.read(packets, key));
            second.packets.erase(0, key.end);
            second.stretch.size = static_cast<std::int64_t>(second.packets.size());
            second.stretch.isKey = false;
            ASSERT_EQ(writer.write(second.bytes(), second.stretch), 0);
            camera_.setTime(begin + gap);
            ASSERT_EQ(record(writer, 10), 0);
        }
        const std::string before = runRecords("list", disk_->root());
        std::filesystem::remove(first.day.index());
        ASSERT_TRUE(repair());
        EXPECT_EQ(runRecords("list", disk_->root()), before);
    }
}

TEST_F(RecordWriterTest, KeepsTheOneSecondOfAFileThatJustBegan) {
    const RecordPlace first = prepared(Noon);
    ASSERT_TRUE(DayIndex::of(disk_, first.day)->create());
    DayIndex::Place place;
    ASSERT_TRUE(DayIndex::of(disk_, first.day)->addEntry(first.head, place));
    const std::string packets = camera_.next().packets;
    std::fstream(first.path(), std::ios::in | std::ios::out | std::ios::binary).write(packets.data(), packets.size());
    ASSERT_TRUE(repair());
    EXPECT_EQ(lastEntry().dataSize(), static_cast<std::int64_t>(packets.size()));
    EXPECT_EQ(lastEntry().endTime(), Noon + 1);
}

TEST_F(RecordWriterTest, CountsNothingThatAPowerCutTook) {
    for (const bool hasChecksum : {false, true}) {
        SCOPED_TRACE(hasChecksum);
        quenor::ClockShift clock;
        const RecordPlace first = prepared(camera_.time());
        {
            RecordWriter writer(first);
            ASSERT_EQ(writer.open(), 0);
            for (int i = 0; i < 10; ++i) {
                TestCamera::Second second = camera_.next();
                second.stretch.isLocked = i == 2 || i == 6;
                if (i % 2 == 0) second.stretch.alarms.add(1, 2);
                if (i == 4 && hasChecksum) clock.advance(60 * quenor::Second);
                ASSERT_EQ(writer.write(second.bytes(), second.stretch), 0);
            }
        }
        // The index got through, the last pictures didn't; nor did the checksum that is written behind them.
        const IndexEntry entry = lastEntry();
        ASSERT_EQ(entry.checks.size(), hasChecksum ? 2 : 1);
        std::fstream index(first.day.index(), std::ios::in | std::ios::out | std::ios::binary);
        index.seekp(entry.checks.back()).write("\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF", 8).flush();
        std::fstream file(first.path(), std::ios::in | std::ios::out | std::ios::binary);
        const std::string zeros(20'000, '\0');
        file.seekp(entry.items[7].offset).write(zeros.data(), zeros.size()).flush();
        ASSERT_TRUE(repair());
        const IndexEntry repaired = lastEntry();
        EXPECT_EQ(repaired.dataSize(), entry.items[7].offset);
        EXPECT_TRUE(repaired.isClosed());
        ASSERT_EQ(repaired.items.size(), 7);
        for (int i = 0; i < 7; ++i) {
            EXPECT_EQ(repaired.items[i].isLocked, entry.items[i].isLocked) << i;
            EXPECT_EQ(repaired.items[i].alarms, entry.items[i].alarms) << i;
        }
    }
}

/// Two programs recorded and were killed: what no index tells of is locked only if what came just before it was.
TEST_F(RecordWriterTest, LocksNothingThatNobodyLocked) {
    const RecordPlace first = prepared(Noon), second = prepared(Noon + 100);
    RecordWriter writer(first), other(second);
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 10), 0);
    writer.close();
    const IndexEntry entry = lastEntry();
    ASSERT_EQ(other.open(), 0);
    camera_.setTime(Noon + 100);
    ASSERT_EQ(record(other, 10), 0);
    other.close();
    int count = 0;
    ASSERT_TRUE(DayIndex::of(disk_, first.day)->setLocked({Noon + 2, Noon + 3}, true, count));
    ASSERT_EQ(count, 1);
    std::ofstream(first.day.lockMark());
    const std::string lost(entry.end - entry.items[7].place, '\xFF');
    std::fstream index(first.day.index(), std::ios::in | std::ios::out | std::ios::binary);
    index.seekp(entry.items[7].place).write(lost.data(), lost.size()).flush();
    ASSERT_TRUE(repair());
    const auto entries = DayIndex::of(disk_, first.day)->read();
    ASSERT_EQ(entries->size(), 2);
    ASSERT_EQ(entries->front().items.size(), 10);
    for (const IndexItem& item : entries->front().items) EXPECT_EQ(item.isLocked, item.time == 2) << item.time;
}

TEST_F(RecordWriterTest, LocksWhileItRecords) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 5), 0);
    const auto index = DayIndex::of(disk_, place(Noon).day);
    int count = 0;
    ASSERT_TRUE(index->setLocked({Noon + 1, Noon + 3}, true, count));
    ASSERT_EQ(record(writer, 5), 0);
    writer.close();
    std::ofstream(place(Noon).day.lockMark());
    EXPECT_TRUE(lastEntry().isLocked());
    EXPECT_TRUE(runRecords("list", disk_->root()).ends_with(" 10 2\n"));
    EXPECT_EQ(runRecords("check", disk_->root()), "\n");
    ASSERT_TRUE(index->setLocked({Noon + 1, Noon + 3}, false, count));
    EXPECT_EQ(count, 4);
    EXPECT_FALSE(lastEntry().isLocked());
}

/// A full disk has no room for the mark, and another user's can't be opened. Here a folder stands in its place.
TEST_F(RecordWriterTest, RecordsEvidenceThoughItsDayCanNotBeMarked) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    std::filesystem::create_directory(place(Noon).day.lockMark());
    TestCamera::Second second = camera_.next();
    second.stretch.isLocked = true;
    EXPECT_EQ(writer.write(second.bytes(), second.stretch), 0);
    std::filesystem::remove(place(Noon).day.lockMark());
    EXPECT_EQ(record(writer, 1), 0);
    writer.close();
    EXPECT_TRUE(lastEntry().isLocked());
    EXPECT_TRUE(std::filesystem::is_regular_file(place(Noon).day.lockMark())) << "marked as soon as it can be";
}

TEST_F(RecordWriterTest, SaysWhatDidNotReachTheDisk) {
    RecordWriter writer(prepared(Noon));
    ASSERT_EQ(writer.open(), 0);
    ASSERT_EQ(record(writer, 5), 0);
    for (const auto kind : {quenor::DiskFault::ReadOnly, quenor::DiskFault::Gone}) {
        const quenor::DiskFault fault(folder_ / "", kind);
        EXPECT_EQ(record(writer, 1), Result::RecordWriteFailed);
        EXPECT_EQ(disk_->state(), Disk::Failed);
        EXPECT_EQ(disk_->check(), Disk::Failed);
    }
    EXPECT_EQ(disk_->check(), Disk::Usable);
    EXPECT_EQ(record(writer, 1), 0);
}
