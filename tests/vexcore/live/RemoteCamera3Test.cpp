#include "vexcore/RemoteCamera3.h"

#include <gtest/gtest.h>

#include <barrier>
#include <condition_variable>
#include <cstdlib>
#include <functional>
#include <mutex>
#include <vector>

#include "platform/Clock.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/MessageLog.h"
#include "vexcore/AVFrameData.h"

namespace vexcore {
namespace {

/// Keeps what a camera pushes.
class Watcher : public IAVDataListener, public IMessageListener {
public:
    int onAVData(const AVFrameData* frame) override {
        const int result = answer ? answer() : 0;
        const std::lock_guard guard(mutex_);
        ++frames_;
        if (frame->isVideo()) video_.append(frame->getData(), std::size_t(frame->getDataLen()));
        changed_.notify_all();
        return result;
    }
    int onMessage(const char* deviceId, int cameraId, int code) override {
        EXPECT_STREQ(deviceId, "SIM-0001");
        EXPECT_EQ(cameraId, 1);
        const std::lock_guard guard(mutex_);
        codes_.push_back(code);
        changed_.notify_all();
        return 0;
    }
    bool awaitVideo(std::size_t size) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, std::chrono::minutes(1), [&] { return video_.size() >= size; });
    }
    bool awaitCodes(std::size_t count) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, std::chrono::minutes(1), [&] { return codes_.size() >= count; });
    }
    /// So many more, pictures or sound.
    bool awaitFrames(int count) {
        std::unique_lock lock(mutex_);
        const int last = frames_ + count;
        return changed_.wait_for(lock, std::chrono::minutes(1), [&] { return frames_ >= last; });
    }
    std::string video() {
        const std::lock_guard guard(mutex_);
        return video_;
    }
    std::vector<int> codes() {
        const std::lock_guard guard(mutex_);
        return codes_;
    }

    std::function<int()> answer;

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::string video_;
    int frames_ = 0;
    std::vector<int> codes_;
};

class PushedCamera : public testing::Test {
protected:
    PushedCamera() {
        camera_->setAVDataListener(&watcher_);
        camera_->setMessageListener(&watcher_);
    }
    const Clip clip_;
    const std::string whole_ = readFile(clip_.path());
    const OlderDevice device_{{"--clip", clip_.path()}};
    Watcher watcher_;
    std::unique_ptr<RemoteCamera3> camera_ = std::make_unique<RemoteCamera3>(device_.account(), 1, 1);
};

TEST_F(PushedCamera, PushesEveryPictureAndConnectsAgain) {
    device_.tell("media close=2000 times=1");  // only the first packet is cut
    camera_->setAutoConnectFlag(true);
    EXPECT_EQ(camera_->open(), 0);
    EXPECT_EQ(camera_->open(), -11);
    EXPECT_TRUE(watcher_.awaitCodes(3));
    EXPECT_TRUE(watcher_.awaitVideo(whole_.size()));
    camera_->close();
    EXPECT_TRUE(watcher_.video() == whole_);
    EXPECT_EQ(watcher_.codes(), (std::vector<int>{0, -212, 0}));
    EXPECT_TRUE(device_.isLeftAlone());
}

/// The device keeps the connection, and shows its clip only once for each.
TEST_F(PushedCamera, ConnectsAgainWhenTheStreamFallsSilent) {
    quenor::ClockShift clock;
    camera_->setAutoConnectFlag(true);
    EXPECT_EQ(camera_->open(), 0);
    EXPECT_TRUE(watcher_.awaitVideo(whole_.size()));
    clock.advance(91'000'000);
    EXPECT_TRUE(watcher_.awaitVideo(2 * whole_.size()));
    camera_->close();
    EXPECT_EQ(watcher_.codes(), (std::vector<int>{0, -213, 0}));
}

/// Its sound shows that the stream goes on.
TEST_F(PushedCamera, SaysOnceThatNoStreamCanHoldItsPictures) {
    const OlderDevice device({"--clip", clip_.path(), "--repeats", "1000", "--encoder", "42"});
    device.tell("media delay=5");
    camera_->setDeviceInfo(device.account());
    camera_->setAutoConnectFlag(true);
    for (const int format : {AVFrameData::TransportStream, AVFrameData::ProgramStream}) {
        const std::vector<int> before = watcher_.codes();
        camera_->setStreamFormat(format);
        ASSERT_EQ(camera_->open(), 0);
        ASSERT_TRUE(watcher_.awaitCodes(before.size() + 2));
        ASSERT_EQ(camera_->startAudio(), 0);
        EXPECT_TRUE(watcher_.awaitFrames(10));
        camera_->close();
        std::vector<int> expected = before;
        expected.insert(expected.end(), {0, -6});
        EXPECT_EQ(watcher_.codes(), expected);
    }
    EXPECT_EQ(watcher_.video(), "");
}

TEST_F(PushedCamera, ComesBackAfterAStreamChangeThatWasRefused) {
    const OlderDevice device({"--clip", clip_.path(), "--repeats", "1000"});
    device.tell("media delay=5");
    camera_->setDeviceInfo(device.account());
    camera_->setAutoConnectFlag(true);
    std::size_t codes = 0;
    const auto comesBackWith = [&](const char* stream) {
        device.tell("break");
        codes += 2;
        EXPECT_TRUE(watcher_.awaitCodes(codes));
        EXPECT_EQ(watcher_.codes().back(), 0);
        return device.tell("look 222").find(std::string("StreamId=\\\"") + stream) != std::string::npos;
    };
    ASSERT_EQ(camera_->open(), 0);
    ASSERT_TRUE(watcher_.awaitCodes(++codes));
    EXPECT_EQ(camera_->setCurrentStreamId(2), 0);
    EXPECT_TRUE(comesBackWith("2"));
    device.tell("240 result=-16");
    EXPECT_EQ(camera_->setCurrentStreamId(7), -16);
    EXPECT_TRUE(comesBackWith("2"));
    camera_->close();
    EXPECT_EQ(camera_->setCurrentStreamId(3), -503);
    ASSERT_EQ(camera_->open(), 0);
    ASSERT_TRUE(watcher_.awaitCodes(++codes));
    EXPECT_TRUE(comesBackWith("3")) << "it was away when the number was set";
}

TEST_F(PushedCamera, ShowsTheStreamThatWasChosenWhileItConnected) {
    device_.tell("221 delay=1000 times=1");
    ASSERT_EQ(camera_->open(), 0);
    device_.awaitHeard("221", 1);
    EXPECT_EQ(camera_->setCurrentStreamId(2), -503);
    ASSERT_TRUE(watcher_.awaitCodes(1));
    int shown = 0;
    EXPECT_EQ(camera_->getCurrentStreamId(shown), 0);
    EXPECT_EQ(shown, 2);
    EXPECT_TRUE(watcher_.awaitVideo(whole_.size()));
    camera_->close();
    EXPECT_EQ(watcher_.codes(), std::vector<int>{0});
}

/// Otherwise a refusal is good for a minute.
TEST_F(PushedCamera, ConnectsSoonWhenItsListenerPutsRightWhatWasRefused) {
    DeviceInfoEx account = device_.account();
    account.setPassword("old");
    camera_->setDeviceInfo(account);
    camera_->setDefaultStreamId(7);
    camera_->setAutoConnectFlag(true);
    device_.tell("221 result=-16 times=1");
    MessageLog messages;
    messages.react = [&, times = 0]() mutable {
        if (times++ == 0) {
            camera_->setDeviceInfo(device_.account());
        } else {
            camera_->setDefaultStreamId(1);
        }
    };
    camera_->setMessageListener(&messages);
    ASSERT_EQ(camera_->open(), 0);
    EXPECT_TRUE(comesTrue([&] { return messages.await(1).back() == 0; }));
    EXPECT_EQ(messages.await(3), (std::vector<int>{-508, -16, 0}));
    camera_->close();
}

/// Neither the device nor the network is to be kept busy by that.
TEST_F(PushedCamera, PausesThoughItsListenerChoosesAnotherStreamEachTime) {
    camera_->setAutoConnectFlag(true);
    device_.tell("221 result=-16");
    MessageLog messages;
    messages.react = [&, stream = 1]() mutable { camera_->setDefaultStreamId(stream = 3 - stream); };
    camera_->setMessageListener(&messages);
    const std::int64_t begin = quenor::Clock::steady();
    ASSERT_EQ(camera_->open(), 0);
    EXPECT_EQ(messages.await(3).back(), -16);
    EXPECT_GT(quenor::Clock::steady() - begin, 1'900'000);
    camera_->close();
}

TEST_F(PushedCamera, StaysConnectedWhileItIsPaused) {
    const OlderDevice device({"--clip", clip_.path(), "--repeats", "1000"});
    device.tell("media delay=20");
    camera_->setDeviceInfo(device.account());
    quenor::ClockShift clock;
    camera_->setAutoConnectFlag(true);
    EXPECT_EQ(camera_->open(), 0);
    EXPECT_TRUE(watcher_.awaitVideo(1));
    EXPECT_EQ(camera_->pause(), 0);
    clock.advance(91'000'000);
    EXPECT_EQ(camera_->resume(), 0);
    EXPECT_TRUE(watcher_.awaitVideo(watcher_.video().size() + 1));
    camera_->close();
    EXPECT_EQ(watcher_.codes(), std::vector<int>{0});
}

TEST_F(PushedCamera, NeverWaitsForSound) {
    const OlderDevice device({"--clip", clip_.path(), "--repeats", "100"});
    device.tell("media delay=20");
    camera_->setDeviceInfo(device.account());
    camera_->setAutoConnectFlag(true);
    ASSERT_EQ(camera_->open(), 0);
    ASSERT_TRUE(watcher_.awaitCodes(1));
    ASSERT_EQ(camera_->startAudio(), 0);
    device.tell("321 silent");
    device.tell("break");
    ASSERT_TRUE(watcher_.awaitCodes(3));
    EXPECT_TRUE(watcher_.awaitVideo(watcher_.video().size() + 1));
    EXPECT_EQ(watcher_.codes()[2], 0);
}

TEST_F(PushedCamera, EndsWithoutAutoConnect) {
    device_.tell("221 result=-9");
    EXPECT_EQ(camera_->open(), 0);
    EXPECT_TRUE(watcher_.awaitCodes(1));
    camera_->close();
    EXPECT_EQ(watcher_.codes(), std::vector<int>{-9});
}

/// Its thread can't wait for itself.
TEST_F(PushedCamera, MayCloseOrEndWithinItsListener) {
    watcher_.answer = [&] {
        camera_->close();
        return 0;
    };
    EXPECT_EQ(camera_->open(), 0);
    EXPECT_TRUE(watcher_.awaitVideo(1));
    camera_->close();
    watcher_.answer = [&] {
        camera_.reset();
        return 1;
    };
    EXPECT_EQ(camera_->open(), 0);
    EXPECT_TRUE(watcher_.awaitVideo(watcher_.video().size() + 1));
}

TEST_F(PushedCamera, MayCloseAnotherOneThatClosesIt) {
    RemoteCamera3 other(device_.account(), 1, 1);
    Watcher another;
    other.setAVDataListener(&another);
    std::barrier bothAreCalled(2);
    const auto closing = [&](RemoteCamera3& camera) {
        return [&] {
            bothAreCalled.arrive_and_wait();
            camera.close();
            return 1;
        };
    };
    watcher_.answer = closing(other);
    another.answer = closing(*camera_);
    EXPECT_EQ(camera_->open(), 0);
    EXPECT_EQ(other.open(), 0);
    EXPECT_TRUE(watcher_.awaitVideo(1));
    EXPECT_TRUE(another.awaitVideo(1));
    other.close();
}

/// The process ends on the camera's own thread then.
TEST_F(PushedCamera, LetsTheProgramEndWithinItsListener) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto end = [&] {
        watcher_.answer = []() -> int { std::exit(0); };
        camera_->open();
        watcher_.awaitVideo(1);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

TEST_F(PushedCamera, ClosesWhileTheDeviceIsSilent) {
    device_.tell("2 silent");
    camera_->setAutoConnectFlag(true);
    for (int i = 0; i < 20; ++i) {
        EXPECT_EQ(camera_->open(), 0);
        EXPECT_EQ(camera_->startAudio(), -503) << "not connected, and nobody is waited for";
        camera_->close();
    }
}

}  // namespace
}  // namespace vexcore
