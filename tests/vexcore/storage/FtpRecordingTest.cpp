#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <optional>

#include "base/log/DebugPrinter.h"
#include "tests/ScriptProgram.h"
#include "tests/vexcore/disks/TestLogs.h"
#include "tests/vexcore/storage/TestCamera.h"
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

}  // namespace

TEST(FtpRecording, GoesOnWhenTheServerIsBackAndTellsNoPassword) {
    auto& print = quenor::DebugPrintSettings::instance();
    print.setLevel(3);
    print.setSink([](const char* text) { told += text; });
    const TestLogs logs;
    const TempFolder folder;
    std::optional<ScriptProgram> server(std::in_place, "vexcore/disks/ftp_server.py", std::vector{folder / ""});
    const std::string port = server->readLine();

    const RecordSource gate{"gate", "10.0.0.5", 3};
    RecordDirectories directories;
    Frames frames;
    RecordStorage storage(directories, frames);
    DirectorySettings settings;
    settings.diskName = "me(p@ss()@ftp://127.0.0.1:" + port + "/videos";
    settings.kind = DiskKind::Ftp;
    settings.root = findRoot(settings.kind, settings.diskName);
    settings.usableSpace = 1 << 30;
    directories.setPolicy({gate});
    directories.setDirectories({settings});
    const auto directory = directories.directories().at(0);
    directory->turn(nullptr);  // its own thread would do so a moment later
    ASSERT_TRUE(directory->isUsable());

    ASSERT_EQ(storage.open(gate, false), 0);
    TestCamera camera(1'704'110'400);
    const auto record = [&](std::string& recorded) {
        const TestCamera::Second second = camera.next();
        RecordBlock block;
        block.packets = second.bytes();
        block.time = second.stretch.time * 1'000'000;
        block.isKey = true;
        const int result = storage.write(block);
        if (result == 0) recorded += second.packets;
        return result;
    };
    std::string before, lost, after;
    for (int i = 0; i < 5; ++i) ASSERT_EQ(record(before), 0);
    storage.close();
    ASSERT_EQ(storage.open(gate, false), 0);
    ASSERT_EQ(record(lost), 0);
    server.reset();
    while (record(lost) == 0) {
    }
    EXPECT_FALSE(directory->isUsable());

    server.emplace("vexcore/disks/ftp_server.py", std::vector{folder / "", port});
    ASSERT_EQ(server->readLine(), port);
    directory->turn(nullptr);
    for (int i = 0; i < 5; ++i) ASSERT_EQ(record(after), 0);
    storage.close();
    const std::string stored = contentOf(folder / "videos/record/gate_10.0.0.5_3");
    EXPECT_TRUE(stored.starts_with(before));
    EXPECT_TRUE(stored.ends_with(after));
    directories.stop();
    print.setSink(nullptr);
    print.setLevel(0);
    EXPECT_THAT(logs.read("IOError"), testing::HasSubstr("[ftp://127.0.0.1:" + port));
    for (const char* name : {"IOError", "recordDir", "recordError"}) told += logs.read(name);
    EXPECT_THAT(told, testing::Not(testing::HasSubstr("p@ss")));
}
