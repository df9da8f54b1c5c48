#include "vexcore/RemoteCamera.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/Process.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/ReadAgain.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/AudioInfo.h"
#include "vexcore/VideoInfo.h"
#include "vexcore/live/TSFramePacker.h"

namespace vexcore {
namespace {

class FirstCamera : public testing::Test {
protected:
    /// The next frame of a kind, as bytes; nothing when the stream ends or is silent.
    std::string next(int kind = AVFrameData::Video) {
        for (int quiet = 0; quiet < 20;) {
            const int result = camera_.read(frame_);
            if (result != 0 && result != -213) return {};
            if (result != 0) ++quiet;
            if (result == 0 && frame_.getESStreamType() == kind)
                return {frame_.getData(), std::size_t(frame_.getDataLen())};
        }
        return {};
    }

    const Clip clip_;
    const OlderDevice device_{{"--clip", clip_.path(), "--repeats", "100"}};
    RemoteCamera camera_{device_.account(), 1};
    AVFrameData frame_;
};

TEST_F(FirstCamera, ShowsEveryPicture) {
    frame_.alloc(1 << 20);
    EXPECT_EQ(RemoteCamera(device_.account(), -1).open(), -8);
    ASSERT_EQ(camera_.open(), 0);
    std::string video;
    for (int i = 0; i < Clip::pictures; ++i) video += next();
    EXPECT_TRUE(video == readFile(clip_.path()));
    EXPECT_EQ(frame_.getImageFormatId(), 8) << "the device says which";
    camera_.close();
    EXPECT_EQ(camera_.read(frame_), -503);
    EXPECT_TRUE(device_.isLeftAlone());
    EXPECT_EQ(device_.tell("look faults"), "{\"look\": []}");
}

TEST_F(FirstCamera, ChangesItsEncoderWhileItRuns) {
    frame_.alloc(1 << 20);
    device_.tell("media delay=5");
    EXPECT_EQ(camera_.setCurrentQuality(2), -503);
    ASSERT_EQ(camera_.open(), 0);
    VideoInfo video;
    EXPECT_EQ(camera_.getVideoInfo(video), 0);
    EXPECT_EQ(video.getWidth(), 1280u);
    EXPECT_EQ(camera_.setCurrentConfirmBitRate(1, 512), 0);
    int type = 0, rate = 0;
    EXPECT_EQ(camera_.getCurrentConfirmBitRate(type, rate), 0);
    EXPECT_EQ(type * 1000 + rate, 1512);
    EXPECT_NE(device_.tell("look 202").find("BitRate=\\\"512\\\""), std::string::npos);
    EXPECT_EQ(camera_.startAudio() | camera_.startAudio() | camera_.makeKeyFrame(), 0);
    AudioInfo audio;
    EXPECT_EQ(camera_.getAudioInfo(audio), 0);
    EXPECT_EQ(audio.getEncodeType(), 102);
    EXPECT_EQ(next(AVFrameData::Audio).size(), 320u);
    EXPECT_EQ(camera_.stopAudio(), 0);
    EXPECT_EQ(device_.heard("301"), 1);
    camera_.close();
}

TEST_F(FirstCamera, HandsItsTransportStreamOn) {
    const TempFolder folder;
    const std::string stream = folder / "clip.ts";
    ASSERT_EQ(quenor::runProgram("ffmpeg", {"-nostdin", "-v", "fatal", "-i", clip_.path(), "-c", "copy", stream}), 0);
    const OlderDevice device({"--clip", stream});
    camera_.setDeviceInfo(device.account());
    frame_.alloc(1 << 20);
    EXPECT_EQ(camera_.open(), 0);
    const std::string whole = readFile(stream);
    std::string read;
    while (read.size() < whole.size()) {
        ASSERT_EQ(readNext([&] { return camera_.readTS(frame_); }), 0) << "after " << read.size();
        read.append(frame_.getData(), std::size_t(frame_.getDataLen()));
    }
    EXPECT_TRUE(read == whole);
    camera_.close();
}

/// Only key pictures say what they are. Another application has the camera send another format for a while.
TEST_F(FirstCamera, DescribesEachPictureOfATransportStream) {
    constexpr int Pictures = 40, KeyInterval = 10;
    const auto isOther = [](int picture) { return picture / KeyInterval == 2; };
    const TempFolder folder;
    std::ofstream stream(folder / "stream.ts", std::ios::binary);
    TSFramePacker packer;
    for (int i = 0; i < Pictures; ++i) {
        const std::string bytes = "picture " + std::to_string(i);
        AVData picture;
        picture.setStreamFormat(AVData::ElementaryStream);
        picture.setESStreamType(AVData::Video);
        picture.setEncoderType(1);
        picture.setFrameType(i % KeyInterval == 0 ? AVData::IFrame : AVData::PFrame);
        picture.setSequenceId(std::uint32_t(i + 1));
        picture.setFrameRate(12);
        picture.setImageFormatId(isOther(i) ? 9 : 8);
        picture.setTimeStamp(1'700'000'000'000'000 + i * 40'000);
        picture.setData(bytes.data(), int(bytes.size()));
        ASSERT_EQ(packer.pack(picture), 0);
        stream.write(picture.getData(), picture.getDataLength());
    }
    stream.close();
    const OlderDevice device({"--clip", folder / "stream.ts"});
    camera_.setDeviceInfo(device.account());
    frame_.alloc(1 << 20);
    ASSERT_EQ(camera_.open(), 0);
    for (int i = 0; i < Pictures - 1; ++i) {  // the last one may go on
        if (isOther(i)) continue;
        EXPECT_EQ(next(), "picture " + std::to_string(i));
        EXPECT_EQ(frame_.getSequenceId(), std::uint32_t(i + 1));
        int rate = 0;
        EXPECT_EQ(camera_.getCurrentFrameRate(rate), 0);
        EXPECT_EQ(rate, 12) << i;
    }
    camera_.close();
}

}  // namespace
}  // namespace vexcore
