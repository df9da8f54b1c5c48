/*
 * Checks RemoteVideoFileV2, which gives a recording frame by frame, in both directions, by time,
 * and repacked as transport or program stream. The fixture packs a recording of 50 one-second
 * groups whose frames begin with running letters, so a string of first letters proves order and
 * completeness. Every call starts from a present frame, the one given last, and moves it. Frames
 * are copied into an AVFrameData that the caller has allocated before. The retriever underneath is
 * also run without reading ahead, and a raw H.264 clip is read back.
 */
#include "vexcore/RemoteVideoFileV2.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <functional>
#include <thread>
#include <vector>

#include "tests/TempFolder.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/media/OurStream.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/domain/TimeForms.h"
#include "vexcore/files/QNRecordRetriever.h"
#include "vexcore/media/PSPacketParser.h"
#include "vexcore/media/TSFrameReader.h"

namespace vexcore {
namespace {

constexpr std::int64_t begin = 1'715'953'530;  // when the device's recordings begin, in seconds
// More than is kept at once. Each group takes a second and has a piece of sound at its end.
constexpr int groups = 50, pictures = 25;

/// The letters by which the frames of a recording begin: all of them, or those of the key frames.
std::string lettersOf(int step) {
    std::string letters;
    for (int number = 0; number < groups * pictures; number += step) letters += char('a' + number % 26);
    return letters;
}
std::string reversed(std::string text) {
    std::ranges::reverse(text);
    return text;
}

class PlayedRecording : public testing::Test {
protected:
    static std::string makeRecording(const std::string& path) {
        OurStream stream(begin * 1'000'000);
        std::ofstream file(path, std::ios::binary);
        // 1250 frames in all. Each group has a key frame of 60'000 bytes, 23 smaller pictures and
        // one piece of sound, which makes 180'000 bytes a second.
        for (int i = 0; i < groups * pictures; ++i) {
            const int number = i % pictures;
            const bool isSound = number == pictures - 1;
            file << stream.pack(number == 0, number == 0 ? 60'000 : 5'000, isSound ? AVData::Audio : AVData::Video);
        }
        return path;
    }
    static TimeStruct timeAt(std::int64_t second) {
        // The seconds may be negative to name a time before the recording; -1000 still gives a
        // valid unsigned value.
        auto seconds = static_cast<std::uint32_t>(begin + second);
        TimeStruct time;
        syncTimeWithTimeStruct(seconds, time);
        return time;
    }
    /// The first bytes of all frames that a call gives until it fails, and the code.
    template <class Call>
    std::string readAll(Call call, int end = -107) {
        std::string letters;
        int result = 0;
        while ((result = std::invoke(call, file_, frame_)) == 0) letters += frame_.getData()[0];
        EXPECT_EQ(result, end);
        return letters;
    }
    void SetUp() override {
        // The buffer must hold the largest frame, or reading gives -2.
        ASSERT_TRUE(frame_.alloc(200'000));
        ASSERT_EQ(file_.open(record_, true), 0);
    }

    const TempFolder folder_;
    // The recording is written while this member is built, after the folder exists and before the
    // device starts.
    const OlderDevice device_{{"--clip", makeRecording(folder_ / "night.ts")}};
    const RecordInfo record_{"SIM-0001", "192.0.2.10", 1};
    RemoteVideoFileV2 file_{device_.account()};
    AVFrameData frame_;
};

TEST_F(PlayedRecording, GoesForwardsAndBackwards) {
    const std::string all = lettersOf(1), keys = lettersOf(pictures);
    EXPECT_EQ(readAll(&RemoteVideoFileV2::readNextFrame), all);
    // The last frame is the present one and isn't given again, so going back begins with the one
    // before it.
    EXPECT_EQ(readAll(&RemoteVideoFileV2::prevFrame), reversed(all).substr(1));
    EXPECT_EQ(file_.readNextFrame(frame_), 0);
    EXPECT_EQ(frame_.getData()[0], all[1]) << "the first frame was the present one";
    EXPECT_EQ(readAll(&RemoteVideoFileV2::readNextIFrame), keys.substr(1));
    // The call that met the end has left the frame alone, so these values belong to the last key
    // frame, 49 seconds after the start.
    EXPECT_EQ(frame_.getCameraNo(), 1);
    EXPECT_EQ(frame_.getTimeStamp(), (begin + groups - 1) * 1'000'000);
    const auto previousKey = [](RemoteVideoFileV2& file, AVFrameData& frame) {
        return file.readPreviousVideoIFrame(frame, false);
    };
    EXPECT_EQ(readAll(previousKey), reversed(keys).substr(1));
    EXPECT_EQ(file_.close(), 0);
    EXPECT_TRUE(device_.isLeftAlone());
    EXPECT_EQ(device_.tell("look faults"), "{\"look\": []}");
}

TEST_F(PlayedRecording, IsFoundByTime) {
    const std::string keys = lettersOf(pictures);
    EXPECT_EQ(file_.locateFrame(timeAt(9), frame_), 0);
    // This is frame 9 * 25 = 225, with the letter 225 % 26 = 17, an "r". The frame before it is
    // the sound that ends the previous group.
    EXPECT_EQ(frame_.getData()[0], keys[9]);
    EXPECT_EQ(file_.prevFrame(frame_), 0);
    EXPECT_EQ(frame_.getESStreamType(), AVData::Audio);
    // Takes the step back to the sound away again, so frame 225 is the present one and the next is
    // 226, 40 ms later. Without it, the next would be 225 itself.
    EXPECT_TRUE(file_.recallRead());
    EXPECT_EQ(file_.readNextFrame(frame_), 0);
    EXPECT_EQ(frame_.getTimeStamp(), (begin + 9) * 1'000'000 + 40'000);
    EXPECT_EQ(file_.locatePreIFrame(timeAt(4), frame_), 0);
    EXPECT_LE(frame_.getTimeStamp(), (begin + 4) * 1'000'000);
    EXPECT_EQ(file_.locateFrame(timeAt(-1000), frame_), -16) << "the device's own code";
    EXPECT_EQ(file_.readNextFrame(frame_), 0) << "and it goes on";
}

TEST_F(PlayedRecording, ComesInStreamsToo) {
    std::string stream, letters;
    while (file_.readNextFrameTS(frame_) == 0) stream.append(frame_.getData(), std::size_t(frame_.getDataLen()));
    EXPECT_EQ(frame_.getStreamFormat(), AVData::TransportStream);
    TSFrameReader reader;
    AVData frame;
    // The frames are cut out of the joined stream again. The view in left points into stream,
    // which must not change meanwhile, and the last frame needs takeLast(), as no further one
    // follows to end it.
    for (Bytes left = bytesOf(stream.data(), stream.size()); reader.take(left, frame);) letters += frame.getData()[0];
    if (reader.takeLast(frame)) letters += frame.getData()[0];
    std::string expected = lettersOf(1);
    expected.erase(pictures - 1, 1);  // of the sound, the stream tells with the next key frame
    EXPECT_EQ(letters, expected);

    EXPECT_EQ(file_.locateFramePS(timeAt(5), frame_), 0);
    EXPECT_EQ(frame_.getStreamFormat(), AVData::ProgramStream);
    // The start code of a program stream pack. It begins with zero bytes, so its length has to be
    // given.
    EXPECT_EQ(std::string(frame_.getData(), 4), std::string("\0\0\1\xBA", 4));
    EXPECT_EQ(file_.readNextVideoFramePS(frame_), 0);
    EXPECT_EQ(file_.readPreviousVideoIFramePS(frame_), 0);
}

TEST_F(PlayedRecording, GoesOnWhereItsConnectionBroke) {
    std::string letters;
    // 30 frames end within the second group, so the reading has to resume in the middle of a
    // group. The joined letters would show a frame that was lost or given twice.
    for (int i = 0; i < 30; ++i) {
        ASSERT_EQ(file_.readNextFrame(frame_), 0);
        letters += frame_.getData()[0];
    }
    device_.tell("restart");
    EXPECT_EQ(letters + readAll(&RemoteVideoFileV2::readNextFrame), lettersOf(1));
}

TEST_F(PlayedRecording, StaysThatOfItsDeviceUntilTheNextOpen) {
    // The new account waits for the next open(); until then frames come from the old device and
    // bear its ID.
    file_.setDeviceInfo(testAccount(device_.port(), "SIM-0002"));
    EXPECT_EQ(file_.readNextFrame(frame_), 0);
    EXPECT_STREQ(frame_.getDeviceId(), "SIM-0001");
}

TEST_F(PlayedRecording, KeepsWhatFindsNoRoom) {
    AVFrameData small;
    ASSERT_TRUE(small.alloc(100));
    small.setCameraNo(7);
    // The first frame has 60'000 bytes and the buffer 100. The failure leaves the caller's frame
    // untouched, and after recallRead() the same frame can be had with a larger buffer.
    EXPECT_EQ(file_.readNextFrame(small), -2);
    EXPECT_EQ(small.getCameraNo(), 7);
    EXPECT_TRUE(file_.recallRead());
    EXPECT_EQ(file_.readNextFrame(frame_), 0);
    EXPECT_EQ(frame_.getData()[0], 'a');
    file_.close();
    EXPECT_EQ(file_.readNextFrame(frame_), -4);
    EXPECT_FALSE(file_.recallRead());
}

TEST_F(PlayedRecording, ClosingEndsARead) {
    // The file is open since SetUp() and may already have data. It is opened anew with the device
    // silent, so that the read really has to wait.
    file_.close();
    device_.tell("667 silent");
    ASSERT_EQ(file_.open(record_, true), 0);
    int result = 0;
    std::thread reading([&] { result = file_.readNextFrame(frame_); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    file_.close();
    reading.join();
    EXPECT_TRUE(result == -503 || result == -4) << result << "; -4 says that it began later";
}

TEST_F(PlayedRecording, IsTheSameWithoutReadingAhead) {
    // The false turns reading ahead off; the frames and their order must not depend on it.
    QNRemoteRecordRetriever retriever(device_.account(), false);
    ASSERT_EQ(retriever.open(record_, true), 0);
    std::string letters;
    AVData frame;
    while (retriever.nextFrame(frame) == 0) letters += frame.getData()[0];
    EXPECT_EQ(letters, lettersOf(1));
    // Goes back from the last frame to the first. With left at 1249 the first one expected is
    // letters[1248], as the last frame is the present one.
    for (std::size_t left = letters.size() - 1; left > 0; --left) {
        ASSERT_EQ(retriever.previousFrame(frame), 0);
        ASSERT_EQ(frame.getData()[0], letters[left - 1]);
    }
}

TEST(RemoteVideoFileV2, BringsThePicturesThatADeviceHasPacked) {
    const TempFolder folder;
    std::string clip;
    for (int i = 0; i < 60; ++i) {
        const char kind = i % 10 == 0 ? '\x65' : '\x41';  // a key picture or another one
        // The 9 counts the zero bytes in. The filler runs from 1 to 60 and is never zero, so it
        // can't look like the start of another picture. The longest picture has 10 + 100 + 59 *
        // 997 = 58'933 bytes and fits the buffer below.
        clip += std::string("\0\0\0\1\x09\x10\0\0\1", 9) + kind + std::string(std::size_t(100 + i * 997), char(i + 1));
    }
    std::ofstream(folder / "clip.h264", std::ios::binary) << clip;
    const OlderDevice device({"--clip", folder / "clip.h264"});
    RemoteVideoFileV2 file(device.account());
    ASSERT_EQ(file.open(RecordInfo("SIM-0001", "192.0.2.10", 1), true), 0);
    AVFrameData frame;
    ASSERT_TRUE(frame.alloc(100'000));
    std::string read;
    while (file.readNextFrame(frame) == 0) read.append(frame.getData(), std::size_t(frame.getDataLen()));
    // Byte for byte the same, so the marks in front of each picture have to come along too.
    EXPECT_TRUE(read == clip);
}

}  // namespace
}  // namespace vexcore
