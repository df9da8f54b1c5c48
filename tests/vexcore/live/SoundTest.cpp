/*
 * Runs microphones, loudspeakers and a decoder window against a simulated device and checks the
 * sound that arrives, the result codes and that the device is left with nothing open. Sound covers
 * the plain exchange for three kinds of device, while SoundInUse covers closing from another
 * thread, silence, refusals and a restart. Tests steer the device with tell(), which also returns
 * what it has received. The older pair of classes is tried over both transfer protocols. A read
 * result of -213 means that nothing has come yet, so the helpers try again on it.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "platform/Clock.h"
#include "platform/Thread.h"
#include "platform/TimeUnits.h"
#include "tests/Await.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/DeviceCertificate.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/AudioInfo.h"
#include "vexcore/EncoderType.h"
#include "vexcore/RemoteAudioPlayer.h"
#include "vexcore/RemoteAudioPlayer2.h"
#include "vexcore/RemoteDecoder.h"
#include "vexcore/RemoteMicrophone.h"
#include "vexcore/RemoteMicrophone2.h"

namespace vexcore {
namespace {

constexpr int overRtp = 1, overTcp = 2;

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
    // Each entry holds a number, the kind of frame (1 for the pictures here, 2 for sound) and the
    // bytes in hex, so "hello" reads 68656c6c6f. The whole list must match, so a frame too many
    // fails as much as a missing one.
    const std::string wanted = "{\"look\": [" + frames + "]}";
    return comesTrue([&] { return device.tell("look played") == wanted; });
}

/// Devices with TLS and without; a connection that carries sound leaves it beside numbered streams only.
class Sound : public testing::TestWithParam<const char*> {
protected:
    /// The next frame; nothing when the stream ends or is silent.
    template <class Microphone>
    std::string hear(Microphone& microphone) {
        // Up to twenty results of -213 in a row are borne before the stream counts as silent. Any
        // other failure ends the wait at once.
        for (int quiet = 0; quiet < 20; ++quiet) {
            const int result = microphone.read(frame_);
            // The length is given explicitly because the sound contains zero bytes, at which a
            // plain C string would stop.
            if (result == 0) return {frame_.getData(), std::size_t(frame_.getDataLen())};
            if (result != -213) break;
        }
        return {};
    }
    /// A device of which nothing is left when the test has closed everything.
    void expectOrder() const {
        EXPECT_EQ(device_.tell("look faults"), "{\"look\": []}");
        EXPECT_TRUE(device_.isLeftAlone());
    }

    // Must stay before device_: members are built in the order of their declaration, and the
    // device's options take the path of this certificate.
    const DeviceCertificate certificate_;
    // "tls" starts a device with the certificate; the other two names are passed on as the value
    // of --sound. The std::string makes this a comparison of text rather than of pointers.
    const OlderDevice device_{GetParam() == std::string("tls") ? std::vector<std::string>{"--tls", certificate_.path()}
                                                               : std::vector<std::string>{"--sound", GetParam()}};
    AVFrameData frame_;
    // The sound expected from the device: every byte value once, then 64 zeros, 320 bytes in all.
    // A value that gets changed on its way therefore shows.
    const std::string piece_ = [] {
        std::string bytes(320, '\0');
        for (int i = 0; i < 256; ++i) bytes[std::size_t(i)] = char(i);
        return bytes;
    }();
};

INSTANTIATE_TEST_SUITE_P(Devices, Sound, testing::Values("frames", "transport", "tls"),
                         [](const auto& device) { return device.param; });

TEST_P(Sound, ComesFromMicrophones) {
    RemoteMicrophone2 microphone(device_.account(), 1, EncoderType::G711A);
    frame_.alloc(1000);
    // The codes tell three mistakes apart: -8 for an object made without an account, -503 for use
    // before opening, and -505 for opening twice.
    EXPECT_EQ(RemoteMicrophone2().open(), -8);
    EXPECT_EQ(microphone.read(frame_), -503);
    ASSERT_EQ(microphone.open(), 0);
    EXPECT_EQ(microphone.open(), -505);
    // Compared inside EXPECT_TRUE, so that a failure prints the piece's number and not 320 bytes
    // of binary data.
    for (int i = 0; i < 9; ++i) EXPECT_TRUE(hear(microphone) == piece_) << i;
    EXPECT_EQ(frame_.getEncoderType(), EncoderType::G711A);
    microphone.close();
    expectOrder();
}

TEST_P(Sound, ComesFromMicrophonesBesideAnOnlyStream) {
    // Both rounds use the same device, so the check after the loop covers what either of them left
    // behind.
    for (const int protocol : {overTcp, overRtp}) {
        RemoteMicrophone microphone(device_.account(), 1);
        microphone.setTransferProtocol(protocol);
        frame_.alloc(1000);
        EXPECT_EQ(RemoteMicrophone().open(), -8);
        EXPECT_EQ(microphone.read(frame_), -503);
        ASSERT_EQ(microphone.open(), 0);
        EXPECT_EQ(microphone.open(), -505);
        AudioInfo audio;
        EXPECT_EQ(microphone.getAudioInfo(audio), 0);
        EXPECT_EQ(audio.getSamplesPerSec(), 8000u);
        for (int i = 0; i < 9; ++i) EXPECT_TRUE(hear(microphone) == piece_) << i;
        microphone.close();
    }
    expectOrder();
}

TEST_P(Sound, GoesToLoudspeakers) {
    RemoteAudioPlayer2 player(device_.account(), EncoderType::G711A);
    Frame hello("hello", AVFrameData::Audio, EncoderType::G711A, 0);
    EXPECT_EQ(player.write(hello), -503);
    ASSERT_EQ(player.open(), 0);
    Frame other("other", AVFrameData::Audio, EncoderType::G711U, 0);
    // A frame in another encoding than the one the player was made for is refused, and the list
    // awaited below shows that it never reached the device.
    EXPECT_EQ(player.write(other), -7);
    // The results are joined by a bitwise or, which gives 0 only if both calls returned 0.
    EXPECT_EQ(player.write(hello) | player.write(hello), 0);
    EXPECT_TRUE(awaitPlayed(device_, "\"1 2 68656c6c6f\", \"2 2 68656c6c6f\""));
    player.close();
    expectOrder();
}

TEST_P(Sound, GoesToLoudspeakersBesideAnOnlyStream) {
    for (const int protocol : {overTcp, overRtp}) {
        RemoteAudioPlayer player(device_.account());
        player.setTransferProtocol(protocol);
        Frame hello("hello", AVFrameData::Audio, EncoderType::G7231, 0);
        EXPECT_EQ(player.write(hello), -503);
        ASSERT_EQ(player.open(), 0);
        Frame other("other", AVFrameData::Audio, EncoderType::G711A, 0);
        EXPECT_EQ(player.write(other), -7);
        EXPECT_EQ(player.writeTS(hello), -7);
        EXPECT_EQ(player.write(hello) | player.write(hello), 0);
        const std::string both = "\"0 2 68656c6c6f\", \"1 2 68656c6c6f\"";
        // The device's list goes on growing over both rounds, while the frames of each opening are
        // numbered from 0 again. After the second round it therefore holds the same two entries
        // twice.
        EXPECT_TRUE(awaitPlayed(device_, protocol == overTcp ? both : both + ", " + both));
        player.close();
    }
    expectOrder();
}

/// Any thread may end what another one waits for.
class SoundInUse : public testing::Test {
protected:
    // Opens the object, lets a second thread use it in a loop, closes it from this one and expects
    // the loop to end with -503. Five rounds let the close fall into different moments of a call,
    // and show that the object can be opened again after each. The template takes whatever has
    // open() and close(), with the use handed in as a callable.
    static void expectEnd(auto& object, auto use) {
        constexpr int mostCalls = 50;  // a device that is busy may take none of so many frames, but not of more
        for (int i = 0; i < 5; ++i) {
            ASSERT_EQ(object.open(), 0);
            quenor::Thread other;
            std::atomic<int> result{0};
            std::atomic<int> calls{0};
            std::atomic<bool> isClosed{false};
            other.start("other", [&] {
                for (result = 0; result == 0 || result == -213; ++calls) {
                    // After fifty calls the thread sleeps until the object is closed, and its next
                    // call must then report -503. If the close has already happened, the wait
                    // returns at once.
                    if (calls == mostCalls) isClosed.wait(false);
                    result = use();
                }
            });
            // Closing only after a call has finished, or has returned something other than 0,
            // makes sure that the thread really was at work.
            await("the first call", [&] { return calls > 0 || result != 0; });
            object.close();
            // Set only after close() has returned, so a thread held at the limit can't wake and
            // use an object that is still open.
            isClosed = true;
            isClosed.notify_all();
            // The thread works on the locals of this round, so it must have ended before they go
            // out of scope and before its result is judged.
            other.join();
            EXPECT_EQ(result, -503);
        }
    }
    const OlderDevice device_;
};

TEST_F(SoundInUse, EndsWhenItIsClosed) {
    AVFrameData heard;
    heard.alloc(1000);
    Frame said("said", AVFrameData::Audio, EncoderType::G7231, 0);
    RemoteMicrophone first(device_.account(), 1);
    RemoteAudioPlayer firstPlayer(device_.account());
    for (const int protocol : {overTcp, overRtp}) {
        first.setTransferProtocol(protocol);
        firstPlayer.setTransferProtocol(protocol);
        expectEnd(first, [&] { return first.read(heard); });
        expectEnd(firstPlayer, [&] { return firstPlayer.write(said); });
    }
    RemoteMicrophone2 second(device_.account(), 1, EncoderType::G711A);
    expectEnd(second, [&] { return second.read(heard); });
    RemoteAudioPlayer2 secondPlayer(device_.account(), EncoderType::G7231);
    expectEnd(secondPlayer, [&] { return secondPlayer.write(said); });
    EXPECT_TRUE(device_.isLeftAlone());
}

/// An open that waits for the device ends when somebody closes the object.
TEST_F(SoundInUse, IsGivenUpWhileTheDeviceIsSilent) {
    for (const auto& [silent, protocol] : {std::pair("304", overTcp), std::pair("101", overRtp)}) {
        device_.tell(std::string(silent) + " silent");
        // Taken before the opening starts, so that the wait below is for a new "12" and not for
        // one from the round before.
        const int asked = device_.heard("12");
        RemoteMicrophone microphone(device_.account(), 1);
        microphone.setTransferProtocol(protocol);
        // 1 stands for an open() that hasn't returned yet, since the wait below takes any other
        // value as its end.
        std::atomic<int> result{1};
        quenor::Thread other;
        other.start("other", [&] { result = microphone.open(); });
        device_.awaitHeard("12", asked + 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(100));  // it has mostly come to the silence by now
        // Each look closes the microphone once more, until open() has returned in the other
        // thread.
        await("the end of its opening", [&] {
            microphone.close();
            return result != 1;
        });
        other.join();
        EXPECT_EQ(result, -503) << silent;
        device_.tell(silent);
    }
}

TEST_F(SoundInUse, CountsOnlyTheDevicesAnswerOverRtp) {
    RemoteMicrophone microphone(device_.account(), 1);
    microphone.setTransferProtocol(overRtp);
    device_.tell("101 foreign");
    EXPECT_EQ(microphone.open(), 0);
    microphone.close();
    // A refusal at this step comes out as -202, not as the device's own -9. The next case, an
    // answer under the number of another command, ends in the same code.
    device_.tell("102 result=-9");
    EXPECT_EQ(microphone.open(), -202);
    device_.tell("102 answers=101");
    EXPECT_EQ(microphone.open(), -202);
    // All three openings got as far as 304, also the two that failed later, and each has its 306.
    EXPECT_EQ(device_.heard("304"), 3);
    EXPECT_EQ(device_.heard("306"), 3) << "what was granted is given back";
    EXPECT_TRUE(device_.isLeftAlone());
}

/// Nothing else shows that datagrams go nowhere, or come no more.
TEST_F(SoundInUse, EndsOverRtpWhenTheDeviceHasRestarted) {
    RemoteMicrophone microphone(device_.account(), 1);
    RemoteAudioPlayer player(device_.account());
    microphone.setTransferProtocol(overRtp);
    player.setTransferProtocol(overRtp);
    ASSERT_EQ(microphone.open(), 0);
    ASSERT_EQ(player.open(), 0);
    Frame said("said", AVFrameData::Audio, EncoderType::G7231, 0);
    EXPECT_EQ(player.write(said), 0);
    device_.tell("restart");
    // Shifting the clock stands in for five seconds of silence, so the test needn't sit through
    // them.
    quenor::ClockShift clock;
    clock.advance(5 * quenor::Second);
    AVFrameData heard;
    heard.alloc(1000);
    int result = 0;
    // 0 and -213 both mean that the stream still counts as alive, so reading goes on until another
    // code appears.
    await("the microphone's end", [&] { return (result = microphone.read(heard)) != 0 && result != -213; });
    EXPECT_EQ(result, -212);
    // The two directions end with different codes: -212 for the microphone that hears nothing
    // more, -210 for the player that can't deliver.
    EXPECT_EQ(player.write(said), -210);
}

TEST_F(SoundInUse, LeavesNothingBehindWhenTheDeviceRefuses) {
    // Each of the four classes meets a refusal, and its open() must hand on the device's -9
    // unchanged. The objects are temporaries that vanish at the end of their line without a
    // close(), and still nothing may stay behind.
    for (const char* command : {"304", "307", "330", "333"}) device_.tell(std::string(command) + " result=-9");
    EXPECT_EQ(RemoteMicrophone(device_.account(), 1).open(), -9);
    EXPECT_EQ(RemoteAudioPlayer(device_.account()).open(), -9);
    EXPECT_EQ(RemoteMicrophone2(device_.account(), 1, EncoderType::G711A).open(), -9);
    EXPECT_EQ(RemoteAudioPlayer2(device_.account(), EncoderType::G711A).open(), -9);
    EXPECT_TRUE(device_.isLeftAlone());
}

TEST(RemoteDecoder, ShowsFramesFromAKeyFrameOn) {
    const OlderDevice device;
    RemoteDecoder window(device.account(), 1);
    Frame key("key", AVFrameData::Video, EncoderType::H264, AVFrameData::IFrame);
    Frame other("other", AVFrameData::Video, EncoderType::H264, AVFrameData::PFrame);
    EXPECT_EQ(window.decode(key), -3);
    EXPECT_EQ(RemoteDecoder().open(), -8);
    ASSERT_EQ(window.open(), 0);
    // The first frame depends on a key frame that hasn't come. It is accepted with 0 but not
    // passed on, so the device lists just two: "key" as number 1 and the later "other" as number
    // 2.
    EXPECT_EQ(window.decode(other) | window.decode(key) | window.decode(other), 0);
    EXPECT_TRUE(awaitPlayed(device, "\"1 1 6b6579\", \"2 1 6f74686572\""));
    window.close();
}

}  // namespace
}  // namespace vexcore
