#include "vexcore/Results.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <optional>

#include "base/log/DebugPrinter.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "tests/OwnNamespace.h"
#include "tests/ScriptProgram.h"
#include "tests/vexcore/disks/TestLogs.h"
#include "tests/vexcore/storage/TestCamera.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/storage/RecordStorage.h"

using namespace vexcore;

namespace {

std::string told;

class Frames : public HeldFrames {
    bool continueAt(std::int64_t) override { return true; }
};

/// All files of a folder one behind the other, by their names.
std::string contentOf(const std::string& folder) {
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        if (file.is_regular_file()) names.push_back(file.path());
    }
    std::sort(names.begin(), names.end());
    std::string all;
    for (const std::string& name : names) {
        std::ifstream file(name, std::ios::binary);
        all.append(std::istreambuf_iterator<char>(file), {});
    }
    return all;
}

/// A camera that is recorded onto a server.
class FtpRecordingTest : public testing::Test, public StorageListener {
protected:
    FtpRecordingTest() { directories_.setListener(this); }
    void onDiskAlarm(const DiskAlarm& alarm) override { lastAlarm_ = alarm.code; }

    void startServer(const std::string& folder, const std::vector<std::string>& options = {}) {
        server_.reset();
        std::vector<std::string> all{folder};
        if (!port_.empty()) all.push_back(port_);  // which the recorder knows
        all.insert(all.end(), options.begin(), options.end());
        server_.emplace("vexcore/disks/ftp_server.py", all);
        port_ = server_->readLine();
    }
    void startRecording(const SourcePolicy& policy, std::int64_t fileSize = 128 << 20) {
        DirectorySettings settings;
        settings.diskName = "me(p@ss()@ftp://127.0.0.1:" + port_ + "/videos";
        settings.kind = DiskKind::Ftp;
        settings.root = findRoot(settings.kind, settings.diskName);
        settings.usableSpace = 1 << 30;
        settings.fileSize = fileSize;
        directories_.setPolicy(policy);
        directories_.setDirectories({settings});
        directory_ = directories_.directories().at(0);
        directory_->turn(nullptr);  // its own thread would do so a moment later
        ASSERT_TRUE(directory_->isUsable());
        ASSERT_EQ(storage_.open(Gate, false), 0);
    }
    /// What lies on the server before something happens to it.
    void recordFirst() {
        startServer(folder_ / "");
        startRecording({Gate}, 300'000);
        for (int i = 0; i < 100; ++i) ASSERT_EQ(write(camera_.next()), 0);
        storage_.close();
    }
    void TearDown() override { directories_.stop(); }
    int write(const TestCamera::Second& second) { return storage_.write(second.block()); }

    void pass(std::int64_t seconds) {
        clock_.advance(seconds * quenor::Second);
        directory_->turn(nullptr);
    }

    static constexpr char Recordings[] = "videos/record/gate_10.0.0.5_3";
    const RecordSource Gate{"gate", "10.0.0.5", 3};
    quenor::ClockShift clock_;
    std::atomic<int> lastAlarm_{0};
    const TestLogs logs_;
    const TempFolder folder_;
    std::optional<ScriptProgram> server_;
    std::string port_;
    RecordDirectories directories_;
    std::shared_ptr<RecordDirectory> directory_;
    TestCamera camera_{1'704'110'400, 5000};
    Frames frames_;
    RecordStorage storage_{directories_, frames_};
};

}  // namespace

TEST_F(FtpRecordingTest, GoesOnWhenTheServerIsBackAndTellsNoPassword) {
    auto& print = quenor::DebugPrintSettings::instance();
    print.setLevel(3);
    print.setSink([](const char* text) { told += text; });
    startServer(folder_ / "");
    startRecording({Gate});
    TestCamera camera(1'704'110'400);
    const auto record = [&](std::string& recorded) {
        const TestCamera::Second second = camera.next();
        const int result = write(second);
        if (result == 0) recorded += second.packets;
        return result;
    };
    std::string before, lost, after;
    for (int i = 0; i < 5; ++i) ASSERT_EQ(record(before), 0);
    storage_.close();
    ASSERT_EQ(storage_.open(Gate, false), 0);
    ASSERT_EQ(record(lost), 0);
    server_.reset();
    while (record(lost) == 0) {
    }
    EXPECT_FALSE(directory_->isUsable());

    startServer(folder_ / "");
    directory_->turn(nullptr);
    for (int i = 0; i < 5; ++i) ASSERT_EQ(record(after), 0);
    storage_.close();
    const std::string stored = contentOf(folder_ / Recordings);
    EXPECT_TRUE(stored.starts_with(before));
    EXPECT_TRUE(stored.ends_with(after));
    directories_.stop();
    print.setSink(nullptr);
    print.setLevel(0);
    EXPECT_THAT(logs_.read("IOError"), testing::HasSubstr("[ftp://127.0.0.1:" + port_));
    for (const char* name : {"IOError", "recordDir", "recordError"}) told += logs_.read(name);
    EXPECT_THAT(told, testing::Not(testing::HasSubstr("p@ss")));
}

TEST_F(FtpRecordingTest, MakesRoomWhereTheServerHasLessThanItMayTake) {
    if (!quenor::isInNamespace("mkdir $TMPDIR/server\nmount -t tmpfs -o size=3m none $TMPDIR/server\n")) return;
    const std::string server = std::filesystem::temp_directory_path() / "server";
    startServer(server);
    startRecording({Gate}, 300'000);
    std::vector<std::string> seconds;
    int failures = 0;
    for (int i = 0; i < 330; ++i) {
        if (i == 300) pass(25 * 3600);  // somebody may have made room there since: it is tried
        const TestCamera::Second second = camera_.next();
        seconds.push_back(second.packets);
        int result = write(second);
        for (int tries = 0; result != 0 && tries < 10; ++tries) {
            ++failures;
            pass(1);
            result = write(second);
        }
        ASSERT_EQ(result, 0) << i;
    }
    storage_.close();
    EXPECT_LE(failures, 6);  // it is believed after seconds, twice
    const std::string stored = contentOf(server + "/" + Recordings);
    const auto isStored = [&](const std::string& second) { return stored.find(second) != std::string::npos; };
    const auto first = std::find_if(seconds.begin(), seconds.end(), isStored);
    EXPECT_GT(seconds.end() - first, 35);
    EXPECT_TRUE(std::all_of(first, seconds.end(), isStored));
    for (const auto& file : std::filesystem::recursive_directory_iterator(server)) {
        EXPECT_TRUE(file.is_directory() || file.file_size() > 0) << file;
    }
}

TEST_F(FtpRecordingTest, MakesRoomAtOnceWhereTheServerSaysThatItIsFull) {
    startServer(folder_ / "", {"--quota=3000000"});
    startRecording({Gate}, 300'000);
    std::string last;
    int failures = 0;
    for (int i = 0; i < 330; ++i) {
        const TestCamera::Second second = camera_.next();
        if (i >= 290) last += second.packets;
        int result = write(second);
        for (int tries = 0; result != 0 && tries < 3; ++tries) ++failures, result = write(second);
        ASSERT_EQ(result, 0) << i;
    }
    storage_.close();
    EXPECT_EQ(failures, 1);
    EXPECT_TRUE(contentOf(folder_ / Recordings).ends_with(last));
}

TEST_F(FtpRecordingTest, MakesRoomWhereAFullServerLacksTheFolderOfTheDay) {
    recordFirst();
    startServer(folder_ / "", {"--quota=4000000"});
    camera_.setTime(camera_.time() + 86'400);
    ASSERT_EQ(storage_.open(Gate, false), 0);
    const TestCamera::Second second = camera_.next();
    pass(1);
    EXPECT_NE(write(second), 0);
    pass(1);
    EXPECT_EQ(write(second), 0);
    storage_.close();
    EXPECT_TRUE(contentOf(folder_ / Recordings).ends_with(second.packets));
}

TEST_F(FtpRecordingTest, DeletesNothingForATransferThatBreaks) {
    recordFirst();
    const std::string before = contentOf(folder_ / Recordings);
    startServer(folder_ / "", {"--largest=0"});  // says the same then
    ASSERT_EQ(storage_.open(Gate, false), 0);
    const TestCamera::Second second = camera_.next();
    pass(1);
    EXPECT_NE(write(second), 0);
    startServer(folder_ / "");
    pass(1);
    EXPECT_EQ(write(second), 0);
    storage_.close();
    EXPECT_TRUE(contentOf(folder_ / Recordings) == before + second.packets);
}

TEST_F(FtpRecordingTest, DeletesLittleForAServerThatRefusesAllTheSame) {
    recordFirst();
    const std::size_t before = contentOf(folder_ / Recordings).size();
    startServer(folder_ / "", {"--largest=0"});
    ASSERT_EQ(storage_.open(Gate, false), 0);
    const TestCamera::Second second = camera_.next();
    for (int i = 0; i < 200; ++i) {
        pass(1);
        EXPECT_NE(write(second), 0);
    }
    EXPECT_GT(contentOf(folder_ / Recordings).size(), before - 4 * 300'000);
    startServer(folder_ / "");
    pass(61);
    EXPECT_EQ(write(second), 0);
}

TEST_F(FtpRecordingTest, NoticesWhenSomebodyHasMadeRoom) {
    startServer(folder_ / "", {"--largest=0"});
    startRecording({Gate, 0, false, 7}, 300'000);
    const TestCamera::Second second = camera_.next();
    int refused = 0;
    for (int i = 0; i < 100; ++i) {
        pass(1);
        const int result = write(second);
        EXPECT_TRUE(result == Result::RecordWriteFailed || result == Result::RecordNoRoom) << result;
        refused += result == Result::RecordWriteFailed ? 1 : 0;
    }
    EXPECT_GT(refused, 1);
    EXPECT_LT(refused, 7) << "it is tried twice each minute";
    EXPECT_EQ(lastAlarm_, RecorderAlarm::DiskFull);
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder_ / Recordings))
        EXPECT_TRUE(file.is_directory()) << file;
    startServer(folder_ / "");
    int tries = 0;
    for (; tries < 100 && write(second) != 0; ++tries) pass(1);
    EXPECT_LE(tries, 61);
}
