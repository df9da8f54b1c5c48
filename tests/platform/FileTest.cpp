#include "platform/File.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <new>
#include <thread>

#include "platform/DiskFault.h"
#include "platform/Folder.h"
#include "tests/OwnNamespace.h"
#include "tests/RefusedMemory.h"
#include "tests/TempFolder.h"

using namespace quenor;

namespace {

constexpr unsigned Fresh = File::Read | File::Write | File::Create;

class FileTest : public testing::Test {
protected:
    FileTest() { EXPECT_TRUE(file_.open(folder_ / "file", Fresh)); }

    const TempFolder folder_;
    const std::string bytes_ = std::string(100, 'x');
    File file_;
};

int errorOf(bool done) { return done ? 0 : errno; }

}  // namespace

TEST_F(FileTest, TellsAFullDiskAtTheWriteThatDoesNotFit) {
    const DiskFault full(folder_ / "", DiskFault::Full, 250);
    const DiskFault other(folder_ / "fil", DiskFault::Gone);  // a name that begins alike is another one
    EXPECT_TRUE(file_.reserve(100));
    EXPECT_TRUE(file_.write(bytes_.data(), 100, 0));  // into what was reserved
    EXPECT_TRUE(file_.write(bytes_.data(), 100, 100));
    EXPECT_EQ(errorOf(file_.write(bytes_.data(), 100, 200)), ENOSPC);
    EXPECT_EQ(file_.length(), 250);
    EXPECT_EQ(errorOf(file_.reserve(251)), ENOSPC);
    EXPECT_TRUE(file_.write(bytes_.data(), 100, 0));
}

TEST_F(FileTest, ClearsAFileWithoutGivingItsRoomAway) {
    ASSERT_TRUE(file_.write(bytes_.data(), 100, 0));
    const DiskFault full(folder_ / "", DiskFault::Full);
    char bytes[3] = "ab";
    EXPECT_TRUE(file_.clear(80));
    EXPECT_EQ(file_.length(), 80);
    EXPECT_EQ(file_.read(bytes, 2, 78), 2);
    EXPECT_EQ(std::string(bytes, 2), std::string(2, '\0'));
    EXPECT_FALSE(file_.clear(120));
}

/// An open folder would keep its disk from being unmounted.
TEST_F(FileTest, LeavesNoFolderOpenWhenMemoryRunsOut) {
    const auto countOpen = [] {
        const std::filesystem::directory_iterator open("/proc/self/fd");
        return std::distance(begin(open), end(open));
    };
    const std::string below = folder_ / "a folder with a long name";
    ASSERT_TRUE(makeFolder(below));
    const auto before = countOpen();
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        const RefusedMemory refused(after);
        try {
            const FilePlace place(folder_ / "", 0, below + "/a file with a long name");
        } catch (const std::bad_alloc&) {
        }
        wasRefused = refused.hasHappened();
    }
    EXPECT_EQ(countOpen(), before);
}

TEST(File, TellsARealDiskThatIsFull) {
    // Not on $TMPDIR itself, where a sanitizer keeps a file of its own.
    if (!isInNamespace("mkdir $TMPDIR/disk && mount -t tmpfs -o size=64k none $TMPDIR/disk")) return;
    File file;
    ASSERT_TRUE(file.open(std::getenv("TMPDIR") + std::string("/disk/file"), Fresh));
    const std::string part(1000, 'x');
    std::int64_t written = 0;
    while (file.write(part.data(), part.size(), written)) written += 1000;
    EXPECT_EQ(errno, ENOSPC);
    EXPECT_EQ(written, 65'000);
    EXPECT_FALSE(file.reserve(1 << 20));
}

TEST_F(FileTest, FailsAsItsDiskDoes) {
    const struct {
        DiskFault::Kind kind;
        int reading, writing;
    } cases[] = {{DiskFault::ReadOnly, 0, EROFS}, {DiskFault::Gone, EIO, EIO}};
    for (const auto& c : cases) {
        const DiskFault fault(folder_ / "", c.kind);
        char byte;
        std::vector<FolderEntry> entries;
        FileState state;
        EXPECT_EQ(errorOf(file_.read(&byte, 1, 0) >= 0), c.reading);
        EXPECT_EQ(errorOf(listFolder(folder_ / "", entries)), c.reading);
        EXPECT_EQ(errorOf(readFileState(file_.path(), state)), c.reading);
        EXPECT_EQ(errorOf(file_.write("a", 1, 0)), c.writing);
        EXPECT_EQ(errorOf(file_.sync()), c.writing);
        EXPECT_EQ(errorOf(moveFile(file_.path(), folder_ / "b")), c.writing);
        EXPECT_EQ(errorOf(removeFile(file_.path())), c.writing);
        EXPECT_EQ(errorOf(File().open(folder_ / "new", Fresh)), c.writing);
        EXPECT_EQ(errorOf(makeFolder(folder_ / "folder")), c.writing);
        EXPECT_TRUE(isDiskFailure(c.writing));
    }
    EXPECT_TRUE(file_.write("a", 1, 0));
}

TEST_F(FileTest, WaitsForADiskThatIsStuck) {
    std::atomic<bool> written{false};
    std::thread writer;
    {
        DiskFault stuck(folder_ / "", DiskFault::Stuck);
        writer = std::thread([&] { written = file_.write("a", 1, 0); });
        stuck.awaitCall();
        EXPECT_FALSE(written);
    }
    writer.join();
    EXPECT_TRUE(written);
}

TEST_F(FileTest, TakesNoNameThatIsTaken) {
    ASSERT_TRUE(file_.write("a", 1, 0));
    ASSERT_TRUE(File().open(folder_ / "taken", Fresh));
    EXPECT_EQ(errorOf(moveFile(file_.path(), folder_ / "taken", Existing::Keep)), EEXIST);
    EXPECT_TRUE(moveFile(file_.path(), folder_ / "free", Existing::Keep));
    EXPECT_EQ(errorOf(File().open(folder_ / "free", Fresh | File::New)), EEXIST);
    EXPECT_TRUE(moveFile(folder_ / "free", folder_ / "taken"));
    FileState state;
    EXPECT_TRUE(readFileState(folder_ / "taken", state));
    EXPECT_EQ(state.length, 1);
}

TEST_F(FileTest, LocksOutWhoeverWantsItAlone) {
    File other;
    ASSERT_TRUE(other.open(file_.path(), File::Read));
    EXPECT_TRUE(file_.lock(File::Lock::Shared));
    EXPECT_TRUE(other.lock(File::Lock::Shared));
    EXPECT_FALSE(other.lock(File::Lock::Exclusive));
    file_.close();
    EXPECT_TRUE(other.lock(File::Lock::Exclusive));
}

TEST_F(FileTest, ListsWhatLiesInAFolder) {
    ASSERT_TRUE(makeFolder(folder_ / "b/c"));
    std::filesystem::create_directory_symlink("/", folder_ / "a");
    std::vector<FolderEntry> entries;
    ASSERT_TRUE(listFolder(folder_ / "", entries));
    std::string names;
    for (const auto& entry : entries) names += entry.name + (entry.isFolder ? "/ " : " ");
    EXPECT_EQ(names, "a b/ file ");
    EXPECT_FALSE(removeEmptyFolder(folder_ / "b"));
    EXPECT_TRUE(removeEmptyFolder(folder_ / "b/c"));
    EXPECT_FALSE(listFolder(folder_ / "missing", entries));
    EXPECT_TRUE(entries.empty());
}
