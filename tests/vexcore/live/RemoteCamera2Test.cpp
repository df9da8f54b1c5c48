/*
 * Opens cameras of simulated devices and reads them in the test's own thread, mostly to compare
 * the received bytes with the clip the device plays. The fixture's two helpers gather frames until
 * enough have come, a read fails, or too many reads bring nothing. Devices are told rules that
 * delay, split, silence or break their answers, and are asked afterwards what they heard and
 * whether anything was left open. A camera has to be opened before it is read, and each opening
 * plays the clip from its start.
 */
#include "vexcore/RemoteCamera2.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <atomic>
#include <fstream>
#include <thread>
#include <vector>

#include "base/Settings.h"
#include "platform/Process.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/DeviceCertificate.h"
#include "tests/vexcore/live/ReadAgain.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/RemoteCamera.h"

namespace vexcore {
namespace {

class LiveCamera : public testing::Test {
protected:
    using Read = int (RemoteCamera2::*)(AVFrameData&);

    /// Reads that many frames of a kind into one text; the last result if one fails.
    int collect(int count, std::string& out, Read read = &RemoteCamera2::readTSEx, int kind = AVFrameData::Video) {
        // quiet counts the empty reads of the whole call, so twenty of them end it even if frames
        // came in between.
        for (int quiet = 0; count > 0 && quiet < 20;) {
            AVFrameData frame;
            const int result = (camera_.*read)(frame);
            if (result == readAgain) {
                ++quiet;
                continue;
            }
            if (result != 0) return result;
            // Frames of another kind are passed over and don't count.
            if (frame.getESStreamType() != kind) continue;
            out.append(frame.getData(), std::size_t(frame.getDataLength()));
            --count;
        }
        return count == 0 ? 0 : readAgain;
    }
    int readLent(std::string& out, int count = Clip::pictures) {
        // Unlike in collect(), each picture sets quiet back to 0, so a slow stream may go on as
        // long as pictures keep coming.
        for (int quiet = 0; count > 0 && quiet < 20;) {
            AVFrameData frame;
            // The frame has been given no memory, with which read() would answer -2; this call
            // gets by without.
            const int result = camera_.readEx(frame, false, true);
            if (result != 0 && result != readAgain) return result;
            if (result != 0) ++quiet;
            if (result != 0 || !frame.isVideo()) continue;
            quiet = 0;
            out.append(frame.getData(), std::size_t(frame.getDataLength()));
            --count;
        }
        return count == 0 ? 0 : readAgain;
    }

    // Made once and shared by the tests of this class, as encoding it for each of them would take
    // time.
    static const Clip& theClip() {
        static const Clip clip;
        return clip;
    }
    const Clip& clip_ = theClip();
    const OlderDevice device_{{"--clip", clip_.path(), "--repeats", "100"}};
    RemoteCamera2 camera_{device_.account(), 1, 1};
};

TEST_F(LiveCamera, ShowsEveryPictureHoweverItComes) {
    const std::string whole = readFile(clip_.path());
    // The same bytes are wanted however they are cut up: plainly sent, in pieces, or with halts in
    // between.
    for (const char* rule : {"media", "media split=5000 pause=1", "media halt=30 pause=5"}) {
        device_.tell(rule);
        ASSERT_EQ(camera_.open(), 0);
        std::string video;
        EXPECT_EQ(readLent(video), 0) << rule;
        EXPECT_TRUE(video == whole) << rule;
        camera_.close();
    }
    // One 223 for each of the three rounds. It is awaited, since the last may still be on its way
    // when close() returns.
    EXPECT_EQ(device_.awaitHeard("223", 3), 3);
    EXPECT_TRUE(device_.isLeftAlone()) << "every login is given back";
}

/// What a device had given before it restarted, it gives again to others.
class RestartedCamera : public LiveCamera {
protected:
    RestartedCamera() {
        // This class has a device_ of its own that hides the fixture's. camera_ was built with the
        // fixture's one, so it has to be pointed to the device that restarts.
        camera_.setDeviceInfo(device_.account());
        EXPECT_EQ(former_.open(), 0);
        device_.tell("restart");
    }
    void expectPictures() {
        // The device holds its pictures back until now, so a goodbye from former_ has had its
        // chance to stop the new stream.
        device_.tell("begin");
        std::string video;
        EXPECT_EQ(readLent(video), 0);
        EXPECT_TRUE(video == readFile(clip_.path()));
    }

    const OlderDevice device_{{"--clip", clip_.path(), "--hold"}};
    RemoteCamera2 former_{device_.account(), 1, 1};
};

TEST_F(RestartedCamera, IsNotStoppedByWhoClosesWhatHeHadBefore) {
    ASSERT_EQ(camera_.open(), 0);
    former_.close();
    expectPictures();
}

TEST_F(RestartedCamera, IsNotStoppedByAGoodbyeThatWasOnItsWay) {
    const char* const slowly = "415 delay=2500 times=1";
    device_.tell(slowly);
    former_.close();
    ASSERT_EQ(camera_.open(), 0);
    // With times=1 a rule is used up by one request, so it is told again for the next.
    device_.tell(slowly);
    EXPECT_EQ(Asker(device_.account()).open(), 0) << "who comes later has waited longer";
    expectPictures();
}

TEST_F(LiveCamera, BeginsAnewWithAKeyFrameAfterOneThatFoundNoRoom) {
    RemoteCamera first(device_.account(), 1);
    const auto check = [](auto& camera) {
        ASSERT_EQ(camera.open(), 0);
        AVFrameData frame;
        const auto read = [&] { return readNext([&] { return camera.read(frame); }); };
        // The frame has no memory yet, so the first picture is refused. Those that follow build on
        // it and couldn't be decoded alone, which is why the next one handed out must be a key
        // frame.
        EXPECT_EQ(read(), -2);
        frame.alloc(1 << 20);
        EXPECT_EQ(read(), 0);
        EXPECT_TRUE(frame.isKeyFrame());
    };
    check(camera_);
    check(first);
}

TEST_F(LiveCamera, FillsFilesThatPlayersOpen) {
    const TempFolder folder;
    for (const auto coding : {Clip::Coding::H264, Clip::Coding::H265}) {
        const Clip clip(Clip::pictures, "640x360", coding);
        const OlderDevice device({"--clip", clip.path()});
        camera_.setDeviceInfo(device.account());
        const std::vector<std::string> pictures = Clip::picturesOf(clip.path());
        // Without this check two empty lists would count as equal if ffmpeg could read neither
        // file.
        ASSERT_EQ(pictures.size(), std::size_t(Clip::pictures));
        for (const Read read : {&RemoteCamera2::readTSEx, &RemoteCamera2::readPSEx}) {
            ASSERT_EQ(camera_.open(), 0);
            std::string stream;
            EXPECT_EQ(collect(Clip::pictures, stream, read), 0);
            camera_.close();
            // The temporary stream is closed at the end of the statement, so everything is on disk
            // before ffmpeg reads it.
            std::ofstream(folder / "stream", std::ios::binary) << stream;
            // Container headers make the bytes differ from the clip's, so the decoded pictures are
            // compared.
            EXPECT_EQ(Clip::picturesOf(folder / "stream"), pictures);
        }
    }
}

TEST_F(LiveCamera, BeginsProgramStreamsAnewWithEachOpening) {
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(camera_.open(), 0);
        std::string stream;
        EXPECT_EQ(collect(5, stream, &RemoteCamera2::readPSEx), 0);
        camera_.close();
        // A pack header, 00 00 01 BA, whose clock stands at zero; the bits set in the six bytes
        // after it are fixed ones. The length is given because the text contains zero bytes, at
        // the first of which it would otherwise end.
        constexpr std::string_view atZero("\0\0\1\xBA\x44\0\4\0\4\1", 10);
        EXPECT_EQ(stream.substr(0, atZero.size()), atZero);
    }
}

/// Some cameras send a transport stream. What only comes out with a next picture isn't awaited here.
TEST_F(LiveCamera, TakesATransportStreamApart) {
    const TempFolder folder;
    const std::string stream = folder / "clip.ts";
    // Copying repacks the pictures without encoding them again, so their bytes can still be
    // compared with the clip's.
    ASSERT_EQ(quenor::runProgram("ffmpeg", {"-nostdin", "-v", "fatal", "-i", clip_.path(), "-c", "copy", stream}), 0);
    const OlderDevice device({"--clip", stream});
    camera_.setDeviceInfo(device.account());
    ASSERT_EQ(camera_.open(), 0);
    std::string video;
    EXPECT_EQ(readLent(video, Clip::pictures - 1), 0);
    // Only 49 of the 50 pictures were read, so they are the beginning of the clip and not all of
    // it.
    EXPECT_TRUE(readFile(clip_.path()).starts_with(video));
    camera_.close();
}

TEST_F(LiveCamera, DescribesItsFrames) {
    ASSERT_EQ(camera_.open(), 0);
    AVFrameData frame;
    EXPECT_EQ(readNext([&] { return camera_.readEx(frame, false, true); }), 0);
    EXPECT_TRUE(frame.isKeyFrame());
    // The clip is 640x360, so these sizes don't come from the pictures.
    EXPECT_EQ(frame.getImageWidth(), 1280);
    EXPECT_EQ(frame.getImageHeight(), 720);
    EXPECT_EQ(frame.getTimeStamp(), 1'715'904'000'000'000);
    EXPECT_EQ(frame.getCameraNo(), 1);
    EXPECT_STREQ(frame.getDeviceId(), "SIM-0001");
    AVFrameData small;
    small.alloc(10);
    EXPECT_EQ(camera_.read(small), -2);
}

/// The cameras of one maker have ids that begin alike, and a frame's own head has no room for more.
TEST_F(LiveCamera, SaysWhichOfManyItIs) {
    const OlderDevice device({"--clip", clip_.path(), "--id", "MAKER-0001-GATE"});
    // An id given in the account comes back whole. With none given only the frame's head is left
    // to tell it, which holds the first 10 of these 15 characters.
    const struct {
        const char* given;
        const char* told;
    } cases[] = {{"MAKER-0001-GATE", "MAKER-0001-GATE"}, {"", "MAKER-0001"}};
    for (const auto& [given, told] : cases) {
        RemoteCamera2 camera(testAccount(device.port(), given), 1, 1);
        ASSERT_EQ(camera.open(), 0);
        AVFrameData frame;
        EXPECT_EQ(readNext([&] { return camera.readEx(frame, false, true); }), 0);
        EXPECT_STREQ(frame.getDeviceId(), told);
    }
}

TEST_F(LiveCamera, IsSteeredWhileItIsRead) {
    device_.tell("media delay=5");
    EXPECT_EQ(camera_.pause(), -503);
    ASSERT_EQ(camera_.open(), 0);
    EXPECT_EQ(camera_.open(), -505);
    // The second call of each pair must succeed without a new request: below, 321 has been heard
    // only once.
    EXPECT_EQ(camera_.startAudio() | camera_.startAudio(), 0);
    std::string sound;
    EXPECT_EQ(collect(3, sound, &RemoteCamera2::readTSEx, AVFrameData::Audio), 0);
    EXPECT_EQ(camera_.stopAudio() | camera_.stopAudio(), 0);
    EXPECT_EQ(camera_.startIntelligenceAnalyse() | camera_.stopIntelligenceAnalyse() | camera_.makeKeyFrame(), 0);
    EXPECT_EQ(camera_.setCurrentStreamId(2), 0);
    int stream = 0;
    EXPECT_EQ(camera_.getCurrentStreamId(stream), 0);
    EXPECT_EQ(stream, 2);
    EXPECT_EQ(camera_.keepAlive() | camera_.pause() | camera_.stopPFrame() | camera_.resumePFrame(), 0);
    EXPECT_EQ(camera_.resume(), 0);
    AVFrameData frame;
    // Pictures were paused and the dependent ones stopped and resumed, so whatever was sent before
    // can't be relied on.
    EXPECT_EQ(readNext([&] { return camera_.readEx(frame, false, true); }), 0);
    EXPECT_TRUE(frame.isKeyFrame()) << "nothing before it could be decoded";
    EXPECT_EQ(device_.tell("look faults"), "{\"look\": []}");
    EXPECT_EQ(device_.heard("321"), 1);
    EXPECT_EQ(device_.awaitHeard("322", 1), 1);
}

/// TLS holds bytes that never make the socket readable again.
TEST_F(LiveCamera, AnApplicationMayWaitOnTheSocketOverTlsToo) {
    const DeviceCertificate certificate;
    const OlderDevice device({"--clip", clip_.path(), "--tls", certificate.path()});
    camera_.setDeviceInfo(device.account());
    ASSERT_EQ(camera_.open(), 0);
    unsigned handle = 0;
    ASSERT_EQ(camera_.getSocketHandle(handle), 0);
    std::string video;
    const std::string whole = readFile(clip_.path());
    while (video.size() < whole.size()) {
        pollfd item{int(handle), POLLIN, 0};
        ASSERT_EQ(::poll(&item, 1, 5000), 1) << video.size();
        AVFrameData frame;
        // Reads until nothing more is given. A frame left behind would be waited for in poll(),
        // which gives up after five seconds and fails the test.
        for (bool allowed = true; camera_.readEx(frame, true, allowed) == 0; allowed = false) {
            video.append(frame.getData(), std::size_t(frame.getDataLength()));
        }
    }
    EXPECT_TRUE(video == whole);
    camera_.close();
}

TEST_F(LiveCamera, IsReachedThroughARouter) {
    DeviceInfoEx device = device_.account();
    device.setRouterMappingEnableFlag(true);
    device.setRouterAddr("127.0.0.1");
    device.setRouterMappingControlPort(device_.port());
    InetAddr inner;
    // This inner address belongs to a range reserved for documentation, where no device answers.
    // Opening succeeds only if the router's address and port are used instead.
    inner.setIP("192.0.2.10");
    device.setDeviceAddr(inner);
    camera_.setDeviceInfo(device);
    ASSERT_EQ(camera_.open(), 0);
    std::string video;
    EXPECT_EQ(readLent(video, 1), 0);
}

TEST_F(LiveCamera, SixtyFourAtOnceLoseNothing) {
    const OlderDevice device({"--clip", clip_.path(), "--cameras", "64"});
    const std::string whole = readFile(clip_.path());
    std::atomic<int> complete{0};
    std::vector<std::thread> threads;
    for (int number = 1; number <= 64; ++number) {
        // number is copied because the loop changes it; the rest may be shared by reference, as
        // the threads are joined before it goes out of scope.
        threads.emplace_back([&, number] {
            RemoteCamera2 camera(device.account(), number, 1);
            std::string video;
            AVFrameData frame;
            int result = camera.open();
            // A read that brings nothing is repeated without limit, while any other error ends the
            // loop and leaves this camera incomplete.
            while ((result == 0 || result == readAgain) && video.size() < whole.size()) {
                result = camera.readEx(frame, false, true);
                if (result == 0) video.append(frame.getData(), std::size_t(frame.getDataLength()));
            }
            if (video == whole) ++complete;
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(complete, 64);
    // No thread calls close(), so it is the destructors that have to give back all logins.
    EXPECT_TRUE(device.isLeftAlone());
}

TEST_F(LiveCamera, GivesEverythingBackWhenItCannotOpen) {
    EXPECT_EQ(RemoteCamera2(device_.account(), 0, 1).open(), -8);
    EXPECT_EQ(RemoteCamera2(device_.account(), 9, 1).open(), -16);
    // Opening fails at a different request each time, and whatever the earlier ones obtained must
    // be returned.
    for (const char* rule : {"12 result=-9", "18 result=-9", "221 result=-9"}) {
        device_.tell(rule);
        EXPECT_EQ(camera_.open(), -9) << rule;
        EXPECT_TRUE(device_.isLeftAlone()) << rule;
        // The bare number takes the refusal back. Three characters are enough: "12 ", "18 " or
        // "221".
        device_.tell(std::string(rule).substr(0, 3));
    }
    EXPECT_EQ(camera_.open(), 0);
}

TEST_F(LiveCamera, OpensAgainAfterTheDeviceHasRestarted) {
    device_.tell("media close=100000");
    ASSERT_EQ(camera_.open(), 0);
    std::string video;
    // The connection breaks in the middle of the clip, and the pictures read so far stay in video,
    // which is therefore cleared before the second reading.
    EXPECT_EQ(readLent(video), -212);
    device_.tell("media");
    device_.tell("restart");
    // The restarted device no longer knows this login, and closing must cope with that before the
    // camera is opened again.
    camera_.close();
    ASSERT_EQ(camera_.open(), 0);
    video.clear();
    EXPECT_EQ(readLent(video), 0);
    EXPECT_TRUE(video == readFile(clip_.path()));
}

/// Those who connect again by themselves would take a refusal seriously, and wait a minute. Nor is a picture asked for
/// by a number that somebody else may have by now.
TEST_F(LiveCamera, IsNotAskedForWhenItsConnectionBroke) {
    for (const char* rule : {"18 close=1000 times=1", "18 endless times=1"}) {  // after the whole answer, and another
        // The rule holds for one request only, so the second opening below goes through.
        device_.tell(rule);
        EXPECT_EQ(camera_.open(), -212) << rule;
        EXPECT_EQ(device_.tell("look refused"), "{\"look\": {}}") << rule;
        EXPECT_EQ(camera_.open(), 0) << rule;
        camera_.close();
    }
}

/// Whoever waits for a silent device returns long before his time is over.
TEST_F(LiveCamera, ClosingEndsWhatOthersWaitFor) {
    // Far longer than the test should take, so a prompt return can only come from close().
    camera_.setTimeout(60'000);
    device_.tell("221 silent");
    int result = 0;
    std::thread opening([&] { result = camera_.open(); });
    // Once 18 has been heard, the opening is under way and on its way to 221, which gets no
    // answer. Closing earlier might come before there is anything to interrupt.
    device_.awaitHeard("18", 1);
    camera_.close();
    opening.join();
    // result is written by the other thread and read only after join(), so it needs no lock.
    EXPECT_EQ(result, -503);

    device_.tell("221");
    device_.tell("media silent");
    ASSERT_EQ(camera_.open(), 0);
    std::thread reading([&] {
        AVFrameData frame;
        // Quiet reads are repeated, so the thread is still reading when the camera is closed, and
        // only another result ends the loop.
        while ((result = camera_.readEx(frame, false, true)) == readAgain) {
        }
    });
    // From here on even the goodbyes get no answer, and close() must still return.
    device_.tell("* silent");
    camera_.close();
    reading.join();
    EXPECT_EQ(result, -503);
}

}  // namespace
}  // namespace vexcore
