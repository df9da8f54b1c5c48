#include "vexcore/storage/IndexDirManager.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "tests/vexcore/storage/TestRecorder.h"

using namespace vexcore;

namespace {

const std::string Empty(512 << 10, '\xFF');

class IndexDirManagerTest : public testing::Test {
protected:
    IndexDirManagerTest() { EXPECT_EQ(disk_->check(), Disk::Usable); }
    std::string read(const std::string& name) const {
        std::ifstream file(folder_ / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void write(const std::string& name, const std::string& bytes) const {
        std::ofstream(folder_ / name, std::ios::binary) << bytes;
    }
    int waiting() const {
        const std::filesystem::directory_iterator files(folder_ / "record/Index");
        return static_cast<int>(std::distance(begin(files), end(files)));
    }

    const TempFolder folder_;
    const std::shared_ptr<LocalDisk> disk_ = std::make_shared<LocalDisk>(folder_ / "");
    IndexDirManager indexes_{disk_, DiskKind::Local};
};

}  // namespace

TEST_F(IndexDirManagerTest, HoldsOneForTenRecordings) {
    EXPECT_FALSE(indexes_.createIndexFile(folder_ / "a"));
    EXPECT_EQ(indexes_.preCreate(25), 2);
    EXPECT_EQ(indexes_.preCreate(25), 0);
    EXPECT_EQ(read("record/Index/00001.index"), Empty);
    EXPECT_TRUE(indexes_.createIndexFile(folder_ / "a"));
    EXPECT_EQ(read("a"), Empty);
    EXPECT_FALSE(indexes_.createIndexFile(folder_ / "a"));
    EXPECT_EQ(waiting(), 1);
    EXPECT_EQ(indexes_.preCreate(25), 1);
    write("b", Empty);
    EXPECT_FALSE(indexes_.recycleIndexFile(folder_ / "b"));
    EXPECT_TRUE(indexes_.createIndexFile(folder_ / "c"));
    EXPECT_TRUE(indexes_.recycleIndexFile(folder_ / "b"));
    EXPECT_EQ(waiting(), 2);
}

TEST_F(IndexDirManagerTest, HoldsOneForEachRecordingOnACard) {
    IndexDirManager card(disk_, DiskKind::Card);
    EXPECT_EQ(card.preCreate(5), 5);
    write("record/Index/notes.txt", "mine");
    indexes_.deleteOtherFile();
    EXPECT_EQ(waiting(), 6);
    card.deleteOtherFile();
    EXPECT_EQ(waiting(), 5);
}

TEST_F(IndexDirManagerTest, GivesNothingThatHoldsSomething) {
    std::filesystem::create_directories(folder_ / "record/Index");
    // From a day that another program has deleted, after a power cut, and from a program that was killed.
    const std::string head = encodeIndexHead({"gate_10.0.0.5_3_20240101120000.ts", 1'704'110'400});
    const std::string found[] = {head + Empty.substr(head.size()), std::string(Empty.size(), '\0'), ""};
    for (const std::string& bytes : found) {
        write("record/Index/some.index", bytes);
        EXPECT_TRUE(indexes_.createIndexFile(folder_ / "a"));
        EXPECT_EQ(read("a"), Empty);
        std::filesystem::remove(folder_ / "a");
    }
}

TEST_F(IndexDirManagerTest, ServesTheDaysOfItsDisk) {
    const RecordSource gate{"gate", "10.0.0.5", 3};
    DirectorySettings settings;
    settings.root = folder_ / "";
    settings.fileSize = 100'000;
    settings.usableSpace = 30 * settings.fileSize;
    IndexedDirectory directory(settings, disk_);
    directory.follow({{gate}});
    directory.turn(nullptr);
    const int before = waiting();
    EXPECT_GT(before, 0);

    TestCamera camera(1'704'110'400);
    const TestCamera::Second second = camera.next();
    RecordPlace place;
    ASSERT_EQ(directory.createFile({gate, second.stretch.time}, place), 0);
    EXPECT_EQ(waiting(), before - 1);
    {
        RecordWriter writer(place);
        EXPECT_EQ(writer.open(), 0);
        EXPECT_EQ(writer.write(second.bytes(), second.stretch), 0);
    }
    EXPECT_EQ(directory.deleteDay("2024-01-01", INT64_MAX, 0), 1);
    EXPECT_EQ(waiting(), before);
}
