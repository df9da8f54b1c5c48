/*
 * Checks RemoteVideoFile, which reads a recording on a device like a local file: open, read, seek,
 * locate and close. The fixture writes about a megabyte of random bytes, starts a simulated device
 * with it and points the file at that device. read() and readEx() use different requests, 653 and
 * 667, so whole readings and failures are tried with both. Failing calls give negative codes, and
 * 0 from a read means the end.
 */
#include "vexcore/RemoteVideoFile.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <random>
#include <thread>

#include "tests/TempFolder.h"
#include "tests/vexcore/OlderDevice.h"
#include "vexcore/RecordInfo.h"

namespace vexcore {
namespace {

// No multiple of the piece size in readAll(): 14 pieces of 70'000 bytes leave 20'003, so the last
// read comes back short.
constexpr std::size_t length = 1'000'003;

class RecordedFile : public testing::Test {
protected:
    static std::string makeRecording(const std::string& path) {
        std::string bytes(length, '\0');
        // The fixed seed gives the same bytes in each run, and random content shows pieces that
        // are lost, doubled or out of order.
        std::minstd_rand random(3);
        for (char& byte : bytes) byte = char(random());
        std::ofstream(path, std::ios::binary) << bytes;
        return bytes;
    }
    /// Everything from the present place on, or nothing when a read fails.
    std::string readAll(int (RemoteVideoFile::*read)(char*, unsigned)) {
        std::string all, piece(70'000, '\0');
        for (int count; (count = (file_.*read)(piece.data(), unsigned(piece.size()))) != 0;) {
            if (count < 0) return {};
            all.append(piece, 0, std::size_t(count));
        }
        return all;
    }

    const TempFolder folder_;
    // Writes the file while the members are set up, before the device below is started with its
    // path.
    const std::string recording_ = makeRecording(folder_ / "night.ts");
    const OlderDevice device_{{"--clip", folder_ / "night.ts"}};
    RemoteVideoFile file_{device_.account()};
};

TEST_F(RecordedFile, ComesWhole) {
    ASSERT_EQ(file_.open("night.ts"), 0);
    // Compared inside EXPECT_TRUE so that a mismatch doesn't print a million bytes twice.
    EXPECT_TRUE(readAll(&RemoteVideoFile::read) == recording_);
    ASSERT_EQ(file_.open(RecordInfo("SIM-0001", "192.0.2.10", 1), false), 0) << "the first one closes";
    EXPECT_TRUE(readAll(&RemoteVideoFile::readEx) == recording_);
    EXPECT_EQ(file_.close(), 0);
    // Two closings were heard: one when the second open() replaced the first file, and one from
    // close().
    EXPECT_EQ(device_.heard("652"), 2);
    EXPECT_TRUE(device_.isLeftAlone());
    EXPECT_EQ(device_.tell("look faults"), "{\"look\": []}");
}

TEST_F(RecordedFile, IsReadFromAnyPlace) {
    ASSERT_EQ(file_.open("night.ts"), 0);
    std::int64_t value = 0;
    EXPECT_EQ(file_.getLength(value), 0);
    EXPECT_EQ(value, std::int64_t(length));
    // Origin 2 counts from the end, so this leads to 1'000'003 - 5 = 999'998.
    EXPECT_EQ(file_.seek(-5, 2), 0);
    EXPECT_EQ(readAll(&RemoteVideoFile::read), recording_.substr(length - 5));
    EXPECT_EQ(file_.seek(900'000, 0), 0);
    EXPECT_EQ(file_.ftell(value), 0);
    EXPECT_EQ(value, 900'000);
    // A place before the start or one that needs more than 32 bits is refused. The present place
    // stays at 900'000, from where the next reading goes on.
    for (const std::int64_t place : {std::int64_t(-1), std::int64_t(1) << 32}) EXPECT_EQ(file_.seek(place, 0), -8);
    EXPECT_EQ(readAll(&RemoteVideoFile::readEx), recording_.substr(900'000));
    // Joined by |, the codes give 0 only if each of them is 0. The place was at the end before, so
    // the 0 that ftell() gives below comes from locating.
    EXPECT_EQ(file_.locateTime(1'715'953'530) | file_.locateNextIFrame() | file_.locatePreIFrame(), 0);
    EXPECT_EQ(file_.ftell(value), 0);
    EXPECT_EQ(value, 0);
}

TEST_F(RecordedFile, TellsWhatFails) {
    char bytes[10];
    EXPECT_EQ(file_.read(bytes, 10), -503);
    // Closing a file that was never opened is no error.
    EXPECT_EQ(file_.close(), 0);
    EXPECT_EQ(file_.open(nullptr), -101);
    EXPECT_EQ(file_.open(std::string(600, 'n').c_str()), -10);
    EXPECT_EQ(file_.open("day.ts"), -16);
    // Attempts to open that failed must not leave a connection behind.
    EXPECT_TRUE(device_.isLeftAlone());
    ASSERT_EQ(file_.open("night.ts"), 0);
    EXPECT_EQ(file_.read(nullptr, 10), -8);
    EXPECT_EQ(file_.readEx(nullptr, 10), -8);
    // The answer announces 0x0b = 11 bytes and brings them, while the buffer has room for 10, so
    // it has to be refused and not copied.
    device_.tell("653 hex=000000000b0000000000000000000000");  // more than was asked for
    EXPECT_EQ(file_.read(bytes, 10), -404);
    device_.tell("653 result=-9");
    EXPECT_EQ(file_.read(bytes, 10), -9);
    device_.tell("653 result=505");  // no number of bytes
    EXPECT_EQ(file_.read(bytes, 10), -501);
    ASSERT_EQ(file_.open("night.ts"), 0);
    device_.tell("667 result=-9");
    EXPECT_EQ(file_.readEx(bytes, 10), -9);
    // For this request a positive result is a number of bytes, but one far beyond the 10 asked for
    // is refused.
    device_.tell("667 result=2000000000");
    EXPECT_EQ(file_.readEx(bytes, 10), -501);
    device_.tell("667");
    // Neither refused answer has moved the place: without a new open() the reading still begins at
    // the first byte.
    EXPECT_TRUE(readAll(&RemoteVideoFile::readEx) == recording_) << "it can be read on";
}

TEST_F(RecordedFile, DoesNotEndWithItsConnection) {
    char bytes[10];
    ASSERT_EQ(file_.open("night.ts"), 0);
    device_.tell("653 close");
    EXPECT_LT(file_.read(bytes, 10), 0);
    device_.tell("653 hex=0100000000");  // as a device says that has no such file open
    std::int64_t place = 0;
    // Once the device no longer knows the file, ftell() reports the same code as read(), and
    // open() is the way back.
    EXPECT_EQ(file_.read(bytes, 10), -212);
    EXPECT_EQ(file_.ftell(place), -212);
    device_.tell("653");
    ASSERT_EQ(file_.open("night.ts"), 0);
    EXPECT_TRUE(readAll(&RemoteVideoFile::read) == recording_);
}

TEST_F(RecordedFile, ClosingEndsARead) {
    ASSERT_EQ(file_.open("night.ts"), 0);
    device_.tell("653 silent");
    int result = 0;
    std::thread reading([&] {
        char bytes[10];
        result = file_.read(bytes, 10);
    });
    // Gives the read time to start waiting for the silent device. Should it start later, it meets
    // a closed file and gives -503 as well.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    file_.close();
    reading.join();
    EXPECT_EQ(result, -503);
}

}  // namespace
}  // namespace vexcore
