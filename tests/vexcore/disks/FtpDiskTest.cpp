#include "vexcore/disks/FtpDisk.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <future>
#include <iterator>
#include <optional>

#include "base/net/QNSocket.h"
#include "platform/Clock.h"
#include "tests/OwnNamespace.h"
#include "tests/ScriptProgram.h"
#include "tests/TempFolder.h"

using namespace vexcore;

namespace {

const std::string Root = "me(p@ss()@ftp://host/rec";

class FtpDiskTest : public testing::Test {
protected:
    FtpDiskTest() { start(); }

    void start(const std::string& limit = "--most=0", const std::string& patience = "--together=1") {
        std::vector<std::string> options{limit, patience, folder_ / ""};
        if (disk_) options.push_back(port_);  // which it knows
        server_.reset();
        server_.emplace("vexcore/disks/ftp_server.py", options);
        port_ = server_->readLine();
        if (!disk_) disk_.emplace(Root, FtpAccount{"127.0.0.1:" + port_, "me", "p@ss("}, "/rec");
    }
    std::string onServer(const std::string& name) const {
        std::ifstream file(folder_ / ("rec/" + name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    /// More than waits on its way to whoever reads it.
    std::string storeLong() const {
        std::string all;
        while (all.size() < 30 << 20) all += std::to_string(all.size()) + ' ';
        std::filesystem::create_directories(folder_ / "rec");
        std::ofstream(folder_ / "rec/long", std::ios::binary) << all;
        return all;
    }

    const TempFolder folder_;
    std::string port_;
    std::optional<ScriptProgram> server_;
    std::optional<FtpDisk> disk_;
};

}  // namespace

TEST_F(FtpDiskTest, AddsToFilesAndReadsThem) {
    EXPECT_EQ(disk_->state(), Disk::Unknown);
    ASSERT_EQ(disk_->check(), Disk::Usable);
    const std::string folder = Root + "/a [b] c/day", path = folder + "/-one two.ts";
    ASSERT_TRUE(disk_->makeFolder(folder));
    EXPECT_EQ(disk_->presenceOf(path), Disk::Presence::No);
    EXPECT_EQ(disk_->open(path, FileUse::Record), nullptr);
    {
        const auto file = disk_->open(path, FileUse::Append);
        ASSERT_NE(file, nullptr);
        EXPECT_EQ(disk_->presenceOf(path), Disk::Presence::Yes);
        EXPECT_TRUE(file->write("first", 5, 0));
        EXPECT_TRUE(file->sync());
        EXPECT_EQ(onServer("a [b] c/day/-one two.ts"), "first");
        EXPECT_FALSE(file->write("x", 1, 0));
        EXPECT_FALSE(disk_->remove(path));  // in use
        EXPECT_FALSE(disk_->move(path, folder + "/other"));
    }
    {
        const auto file = disk_->open(path, FileUse::Append);
        ASSERT_NE(file, nullptr);
        EXPECT_EQ(file->length(), 5);
        EXPECT_TRUE(file->write(" second", 7, 5));
    }
    const auto file = disk_->open(path, FileUse::Read);
    ASSERT_NE(file, nullptr);
    char text[20] = "";
    EXPECT_EQ(file->read(text, 5, 0), 5);
    EXPECT_EQ(file->read(text + 5, 15, 5), 7);
    EXPECT_STREQ(text, "first second");
    EXPECT_EQ(file->read(text, 4, 8), 4);
    EXPECT_EQ(std::string(text, 4), "cond");
}

TEST_F(FtpDiskTest, ReplacesNothingAndStaysBelowTheRoot) {
    for (const char* name : {"/a", "/b"}) {
        ASSERT_TRUE(disk_->makeFolder(Root));
        const auto file = disk_->open(Root + name, FileUse::Append);
        ASSERT_TRUE(file != nullptr && file->write(name, 2, 0));
    }
    std::ofstream(folder_ / "outside") << "precious";
    EXPECT_FALSE(disk_->move(Root + "/a", Root + "/b"));
    EXPECT_EQ(onServer("b"), "/b");
    EXPECT_TRUE(disk_->move(Root + "/a", Root + "/c"));
    EXPECT_FALSE(disk_->removeEmptyFolder(Root));
    for (const std::string& path : {Root + "/../outside", Root + "/x/../../outside", std::string("/outside"),
                                    Root + "er", Root + "/c\r\nDELE /outside", Root + "/c\nDELE b"}) {
        EXPECT_FALSE(disk_->remove(path)) << path;
        EXPECT_FALSE(disk_->clear(path, 0)) << path;
        EXPECT_EQ(disk_->open(path, FileUse::Append), nullptr) << path;
    }
    std::vector<quenor::FolderEntry> entries;
    ASSERT_TRUE(disk_->list(Root, entries));
    ASSERT_EQ(entries.size(), 2);
    EXPECT_EQ(entries[0].name + entries[1].name, "bc");
    EXPECT_FALSE(disk_->list(Root + "/missing", entries));
    EXPECT_TRUE(disk_->makeFolder(Root + "/day"));
    std::ofstream(folder_ / "rec/day/.hidden") << "precious";
    EXPECT_FALSE(disk_->removeEmptyFolder(Root + "/day"));
    std::filesystem::remove(folder_ / "rec/day/.hidden");
    EXPECT_TRUE(disk_->removeEmptyFolder(Root + "/day"));
    EXPECT_TRUE(disk_->clear(Root + "/b", 0));
    EXPECT_EQ(onServer("b"), "");
    EXPECT_TRUE(disk_->remove(Root + "/c") && disk_->remove(Root + "/b"));
    EXPECT_TRUE(std::filesystem::exists(folder_ / "outside"));
}

TEST_F(FtpDiskTest, WritesOverASlowLine) {
    // With small buffers, or the system would take a whole piece at once.
    if (!quenor::isInNamespace("ip link set lo mtu 1500\n"
                               "/sbin/tc qdisc add dev lo root tbf rate 2mbit burst 16kb latency 1s\n"
                               "echo 4096 16384 65536 > /proc/sys/net/ipv4/tcp_wmem"))
        return;
    ASSERT_TRUE(disk_->makeFolder(Root));
    const std::string pictures(1'200'000, 'x');
    const auto file = disk_->open(Root + "/a", FileUse::Append);
    ASSERT_NE(file, nullptr);
    EXPECT_TRUE(file->write(pictures.data(), pictures.size(), 0) && file->sync());
    EXPECT_EQ(onServer("a").size(), pictures.size());
}

TEST_F(FtpDiskTest, WritesWhatAServerTakesAtOnce) {
    ASSERT_TRUE(disk_->makeFolder(Root));
    const auto file = disk_->open(Root + "/a", FileUse::Append);
    ASSERT_NE(file, nullptr);
    const std::string pictures(1 << 20, 'x');
    const auto write = [&] { return file->writeNoWait(pictures.data(), pictures.size(), file->length()); };
    ASSERT_GT(write(), 0);
    server_->halt();
    std::int64_t written = 0;
    do {
        while ((written = write()) > 0) continue;
    } while (written == 0 && file->waitWritable(200));
    EXPECT_EQ(written, 0);
    server_->goOn();
    EXPECT_TRUE(file->waitWritable(20'000));
    EXPECT_GT(write(), 0);
    EXPECT_EQ(file->writeNoWait("x", 1, 0), -1);  // not at its end
    EXPECT_TRUE(file->write("end", 3, file->length()) && file->sync());
    EXPECT_EQ(onServer("a").size(), file->length());
    EXPECT_TRUE(onServer("a").ends_with("xend"));
}

TEST_F(FtpDiskTest, SharesTheConnectionsThatTheServerAllows) {
    for (const char* limit : {"--most=2", "--most-logins=2"}) {
        disk_.reset();
        start(limit);
        ASSERT_EQ(disk_->check(), Disk::Usable) << limit;
        ASSERT_TRUE(disk_->makeFolder(Root));
        const auto record = [&](int number) {
            const auto file = disk_->open(Root + "/" + std::to_string(number), FileUse::Append);
            for (int i = 0; i < 20; ++i) {
                if (file == nullptr || !file->write("picture", 7, 7 * i)) return false;
                if (disk_->check() != Disk::Usable) return false;
            }
            return file->sync();
        };
        std::vector<std::future<bool>> cameras;
        for (int i = 0; i < 5; ++i) cameras.push_back(std::async(std::launch::async, record, i));
        for (int i = 0; i < 5; ++i) {
            EXPECT_TRUE(cameras[i].get()) << limit;
            EXPECT_EQ(onServer(std::to_string(i)).size(), 140);
        }
        std::filesystem::remove_all(folder_ / "rec");
    }
}

TEST_F(FtpDiskTest, WaitsWhereAServerRefusesOneBeforeItGreetsTheOthers) {
    disk_.reset();
    start("--most=2", "--together=3");
    std::vector<std::future<bool>> cameras;
    for (int i = 0; i < 3; ++i)
        cameras.push_back(std::async(std::launch::async, [&] { return disk_->makeFolder(Root); }));
    for (auto& camera : cameras) EXPECT_TRUE(camera.get());
    EXPECT_NE(disk_->state(), Disk::Failed);
}

TEST_F(FtpDiskTest, SoonHasTheConnectionsThatAnotherProgramHad) {
    disk_.reset();
    start("--most=2");
    ASSERT_TRUE(disk_->makeFolder(Root));
    const auto first = disk_->open(Root + "/a", FileUse::Append);
    ASSERT_TRUE(first != nullptr && first->write("picture", 7, 0));
    FtpConnection other;
    ASSERT_TRUE(other.connect({"127.0.0.1:" + port_, "me", "p@ss("}));
    disk_->check();  // which is refused another one
    ASSERT_TRUE(other.command("QUIT") == 221 && other.command("NOOP") == 0);
    quenor::ClockShift clock;
    clock.advance(31'000'000);
    const auto second = disk_->open(Root + "/b", FileUse::Append);
    EXPECT_TRUE(second != nullptr && second->write("picture", 7, 0));
}

TEST_F(FtpDiskTest, ComesWithAllAtOnceWhereAServerIsSlowToGreet) {
    disk_.reset();
    start("--together=4");
    disk_->expectUsers(3);
    ASSERT_EQ(disk_->check(), Disk::Usable);
    disk_->expectUsers(0);  // one more alone would wait in vain
    quenor::ClockShift clock;
    clock.advance(100'000'000);
    EXPECT_EQ(disk_->check(), Disk::Usable);
    ASSERT_TRUE(disk_->makeFolder(Root));
    std::vector<std::unique_ptr<DiskFile>> files;
    for (const char* name : {"/a", "/b", "/c", "/d"}) {
        files.push_back(disk_->open(Root + name, FileUse::Append));
        ASSERT_TRUE(files.back() != nullptr && files.back()->write("picture", 7, 0)) << name;
    }
    EXPECT_EQ(disk_->check(), Disk::Usable);
    files.clear();
    std::filesystem::resize_file(folder_ / "rec/a", 64 << 20);
    const auto played = disk_->open(Root + "/a", FileUse::Play);
    ASSERT_NE(played, nullptr);
    for (char first; const std::int64_t place : {1 << 20, 0, 3 << 20, 20, 2 << 20, 40})
        EXPECT_EQ(played->read(&first, 1, place), 1) << place;
}

/// Servers end a transfer after some minutes without progress, as when somebody pauses.
TEST_F(FtpDiskTest, ReadsOnWhereAServerHasEndedTheTransfer) {
    const std::string all = storeLong();
    for (const FileUse use : {FileUse::Read, FileUse::Play}) {
        const auto file = disk_->open(Root + "/long", use);
        ASSERT_NE(file, nullptr);
        std::string read(all.size(), '\0');
        const std::size_t first = 100'000;
        ASSERT_EQ(file->read(read.data(), first, 0), first);
        start();
        EXPECT_EQ(file->read(&read[first], all.size() - first, first), all.size() - first);
        EXPECT_TRUE(read == all);
    }
}

/// Whoever records there may need another file at any moment.
TEST_F(FtpDiskTest, StaysUsableWhereAServerHasEndedTheTransferOfWhoPaused) {
    // With small buffers, or all that is played ahead would come at once.
    if (!quenor::isInNamespace("echo 4096 65536 65536 > /proc/sys/net/ipv4/tcp_rmem\n"
                               "echo 4096 16384 65536 > /proc/sys/net/ipv4/tcp_wmem\n"
                               "/sbin/tc qdisc add dev lo root tbf rate 20mbit burst 64kb latency 1s"))
        return;
    storeLong();
    ASSERT_EQ(disk_->check(), Disk::Usable);
    const auto file = disk_->open(Root + "/long", FileUse::Play);
    ASSERT_NE(file, nullptr);
    char piece[1000];
    ASSERT_EQ(file->read(piece, sizeof piece, 0), sizeof piece);
    start();
    for (std::int64_t place = 1000; place < 1'000'000; place += 1000) {
        ASSERT_EQ(file->read(piece, sizeof piece, place), sizeof piece);
        ASSERT_EQ(disk_->state(), Disk::Usable) << place;
    }
}

/// One that has a transfer open keeps others from adding to the file on some servers, and from the server on others.
TEST_F(FtpDiskTest, LeavesTheServerToOthersWhileSomebodyPlays) {
    const std::string all = storeLong();
    start("--most=1");
    const auto file = disk_->open(Root + "/long", FileUse::Play);
    ASSERT_NE(file, nullptr);
    std::string played;
    char piece[64 << 10];
    bool isFree = false;
    for (int i = 1; played.size() < all.size(); ++i) {
        const std::int64_t count = file->read(piece, sizeof piece, static_cast<std::int64_t>(played.size()));
        ASSERT_GT(count, 0) << played.size();
        played.append(piece, count);
        if (isFree) continue;
        usleep(10'000);
        isFree = i % 50 == 0 && disk_->makeFolder(Root + "/other");
    }
    EXPECT_TRUE(isFree);
    EXPECT_TRUE(played == all);
    EXPECT_EQ(file->read(piece, 1000, 5'000'000), 1000);
    EXPECT_EQ(std::string(piece, 1000), all.substr(5'000'000, 1000));
}

TEST_F(FtpDiskTest, OutlivesAServerThatDisappearsInATransfer) {
    ASSERT_TRUE(disk_->makeFolder(Root));
    auto file = disk_->open(Root + "/a", FileUse::Append);
    ASSERT_NE(file, nullptr);
    const std::string piece(1 << 20, 'x');
    ASSERT_TRUE(file->write(piece.data(), piece.size(), 0) && file->sync());
    ASSERT_TRUE(file->write(piece.data(), piece.size(), file->length()));
    server_.reset();
    quenor::QNSocket place(quenor::IPVersion::v4, quenor::SocketType::stream);  // nobody else gets the server's port
    ASSERT_TRUE(place.open() && place.setReuseAddress(true));
    ASSERT_TRUE(place.bind({"127.0.0.1", static_cast<std::uint16_t>(std::stoi(port_))}));
    bool written = true;
    for (int i = 0; i < 100 && written; ++i) written = file->write(piece.data(), piece.size(), file->length());
    EXPECT_FALSE(written);
    EXPECT_EQ(disk_->state(), Disk::Failed);
    EXPECT_EQ(disk_->check(), Disk::Failed);
    EXPECT_EQ(disk_->presenceOf(Root + "/b"), Disk::Presence::Unknown);

    start();
    EXPECT_EQ(disk_->check(), Disk::Usable);
    EXPECT_FALSE(file->write("x", 1, file->length()));  // nobody knows what the server has of it
    EXPECT_FALSE(file->sync());
    file = nullptr;
    file = disk_->open(Root + "/a", FileUse::Append);
    ASSERT_NE(file, nullptr);
    EXPECT_GE(file->length(), 1 << 20);
    EXPECT_EQ(file->length(), std::int64_t(onServer("a").size()));
}
