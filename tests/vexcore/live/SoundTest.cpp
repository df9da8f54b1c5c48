#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "tests/vexcore/OlderDevice.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/EncoderType.h"
#include "vexcore/RemoteAudioPlayer2.h"
#include "vexcore/RemoteDecoder.h"
#include "vexcore/RemoteMicrophone2.h"

namespace vexcore {
namespace {

struct Frame : AVFrameData {
    Frame(const std::string& bytes, int kind, int encoder, int type) {
        setStreamFormat(ElementaryStream);
        setESStreamType(kind);
        setEncoderType(encoder);
        setFrameType(type);
        alloc(unsigned(bytes.size()));
        setData(bytes.data(), int(bytes.size()));
    }
};

/// Waits until the device has received that.
bool awaitPlayed(const OlderDevice& device, const std::string& frames) {
    const std::string wanted = "{\"look\": [" + frames + "]}";
    for (int tries = 0; tries < 1000; ++tries) {
        if (device.tell("look played") == wanted) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
}

TEST(RemoteMicrophone2, BringsWhatTheDeviceHears) {
    const OlderDevice device;
    RemoteMicrophone2 microphone(device.account(), 1, EncoderType::G711A);
    EXPECT_EQ(RemoteMicrophone2().open(), -8);
    AVFrameData frame;
    EXPECT_EQ(microphone.readEx(frame), -503);
    ASSERT_EQ(microphone.open(), 0);
    EXPECT_EQ(microphone.open(), -505);
    std::string sound;
    for (int i = 0; i < 10; ++i) {
        ASSERT_EQ(microphone.readEx(frame), 0);
        EXPECT_EQ(frame.getEncoderType(), EncoderType::G711A);
        sound.append(frame.getData(), std::size_t(frame.getDataLen()));
    }
    EXPECT_EQ(sound.size(), 3200u);
    EXPECT_EQ(sound.substr(0, 4), std::string("\0\1\2\3", 4));
    EXPECT_EQ(microphone.readEx(frame), -213);
    microphone.close();
    EXPECT_EQ(device.heard("2"), device.heard("3"));
}

TEST(RemoteAudioPlayer2, SpeaksThroughTheDevice) {
    const OlderDevice device;
    RemoteAudioPlayer2 player(device.account(), EncoderType::G711A);
    Frame hello("hello", AVFrameData::Audio, EncoderType::G711A, 0);
    EXPECT_EQ(player.write(hello), -503);
    ASSERT_EQ(player.open(), 0);
    Frame other("other", AVFrameData::Audio, EncoderType::G711U, 0);
    EXPECT_EQ(player.write(other), -7);
    EXPECT_EQ(player.write(hello) | player.write(hello), 0);
    EXPECT_TRUE(awaitPlayed(device, "\"1 2 68656c6c6f\", \"2 2 68656c6c6f\""));
    player.close();
}

TEST(RemoteDecoder, ShowsFramesFromAKeyFrameOn) {
    const OlderDevice device;
    RemoteDecoder window(device.account(), 1);
    Frame key("key", AVFrameData::Video, EncoderType::H264, AVFrameData::IFrame);
    Frame other("other", AVFrameData::Video, EncoderType::H264, AVFrameData::PFrame);
    EXPECT_EQ(window.decode(key), -3);
    EXPECT_EQ(RemoteDecoder().open(), -8);
    ASSERT_EQ(window.open(), 0);
    EXPECT_EQ(window.decode(other) | window.decode(key) | window.decode(other), 0);
    EXPECT_TRUE(awaitPlayed(device, "\"1 1 6b6579\", \"2 1 6f74686572\""));
    window.close();
}

}  // namespace
}  // namespace vexcore
