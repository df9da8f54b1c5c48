/*
 * Watches managers that fetch a camera's stream in a thread of their own and hand its frames to
 * the consumers added to them. Consumers and listener put what they get into logs, on which the
 * test's thread waits. The tests cover consumers that change the manager within their own call,
 * breaks and refusals, sound, and the notice to a window.
 */
#include "vexcore/RemoteAVManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <thread>
#include <vector>

#include "platform/Clock.h"
#include "tests/Await.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/MessageLog.h"
#include "vexcore/AVData.h"
#include "vexcore/RemoteAVManager2.h"
#include "vexcore/VideoEncodeQuality.h"
#include "vexcore/WindowPoster.h"

namespace vexcore {
namespace {

struct Consumer : IAVConsumer {
    explicit Consumer(int id) { setConsumerId(id); }
    int consume(AVData* frame) override {
        // The answer is worked out before anything is logged. A test that has awaited a picture
        // therefore knows that whatever answer did in that call is done.
        const int result = answer ? answer() : 0;
        if (frame->isVideo()) pictures.add({frame->getData(), std::size_t(frame->getDataLength())});
        if (frame->getESStreamType() == AVData::Audio) sounds.add(frame->getDataLength());
        if (frame->getStreamFormat() == AVData::TransportStream) times.add(frame->getTimeStamp());
        frame->setESStreamType(0);  // the next consumer must not see this
        return result;
    }
    // Joins all pictures logged so far, which may be more than count. After a minute without
    // enough of them it returns what there is, and the comparison fails.
    std::string awaitVideo(std::size_t count = Clip::pictures) {
        std::string all;
        for (const std::string& picture : pictures.await(count)) all += picture;
        return all;
    }

    std::function<int()> answer;
    Log<std::string> pictures;
    Log<int> sounds;
    Log<std::int64_t> times;
};

class AVManagers : public testing::Test {
protected:
    AVManagers() { manager_->setMessageListener(&listener_); }

    // The manager is declared last and so destroyed first: its thread may still call the consumers
    // and the listener until then.
    const Clip clip_;
    const std::string whole_ = readFile(clip_.path());
    const OlderDevice device_{{"--clip", clip_.path()}};
    MessageLog listener_;
    Consumer one_{1}, two_{2};
    std::unique_ptr<RemoteAVManager2> manager_ = std::make_unique<RemoteAVManager2>(device_.account(), 1, 1, 2);
};

TEST_F(AVManagers, GiveEveryConsumerEveryPicture) {
    Consumer alike(1);
    EXPECT_EQ(manager_->addConsumer(nullptr), -4);
    // The results are joined by |, which gives 0 only if each of them is 0. Adding the same
    // consumer twice is fine, while another one with the same id is refused below.
    EXPECT_EQ(manager_->addConsumer(&one_) | manager_->addConsumer(&one_) | manager_->addConsumer(&two_), 0);
    EXPECT_EQ(manager_->addConsumer(&alike), -8);
    EXPECT_EQ(manager_->findConsumer(1), &one_);
    EXPECT_EQ(manager_->open(), 0);
    EXPECT_EQ(manager_->open(), -11);
    EXPECT_TRUE(one_.awaitVideo() == whole_);
    // one_ has set the type of each frame to 0 by now, so two_ gets its pictures only if that
    // change doesn't reach it.
    EXPECT_TRUE(two_.awaitVideo() == whole_);
    int width = 0, height = 0;
    EXPECT_EQ(manager_->getPictureSize(width, height), 0);
    // Both sizes in one number: 1280 * 10000 + 720. The clip itself is 640x360, so this isn't
    // measured from its pictures.
    EXPECT_EQ(width * 10000 + height, 12800720);
    EXPECT_EQ(manager_->removeConsumer(2), &two_);
    EXPECT_EQ(manager_->removeConsumer(2), nullptr);
    manager_->close();
    EXPECT_EQ(listener_.await(1), std::vector<int>{1});
    EXPECT_TRUE(device_.isLeftAlone());
}

TEST_F(AVManagers, LetConsumersComeAndGoWithinTheirCalls) {
    device_.tell("media delay=2");
    // The consumer takes itself out and puts another in while the manager is in the middle of
    // calling it.
    one_.answer = [&] {
        manager_->removeConsumer(1);
        EXPECT_EQ(manager_->addConsumer(&two_), 0);
        return 0;
    };
    two_.answer = [] { return 1; };
    manager_->addConsumer(&one_);
    manager_->open();
    two_.awaitVideo(1);
    Consumer last(3);
    manager_->addConsumer(&last);
    last.awaitVideo(2);
    EXPECT_EQ(manager_->findConsumer(2), nullptr) << "it didn't answer 0";
    manager_->clearConsumer();
    // One picture each: one_ left during its first call, and two_ was dropped for answering 1. By
    // now last has had two, which two_ would have seen as well had it stayed.
    EXPECT_EQ(one_.pictures.await(1).size() + two_.pictures.await(1).size(), 2u);
}

TEST_F(AVManagers, MayCloseOrEndWithinAConsumersCall) {
    // close() is called here by the thread that delivers frames, so it can't wait for that thread
    // to end.
    one_.answer = [&] {
        manager_->close();
        return 0;
    };
    manager_->addConsumer(&one_);
    manager_->addConsumer(&two_);
    manager_->open();
    one_.awaitVideo(1);
    // answer is used by the manager's thread, so it is replaced only after the manager has been
    // closed from here as well.
    manager_->close();
    one_.answer = [&] {
        manager_.reset();
        return 0;
    };
    manager_->open();
    one_.awaitVideo(2);
    // await(0) doesn't wait but gives what is there. two_ was added after one_, and both times
    // one_ ended the delivery before its turn came.
    EXPECT_EQ(two_.pictures.await(0).size(), 0u) << "nobody hears anything after the end";
}

TEST_F(AVManagers, ConnectAgainAfterABreak) {
    device_.tell("media close=2000 times=1");
    manager_->addConsumer(&one_);
    manager_->open();
    // The texts are equal only if no picture is missing and none from before the break comes
    // twice.
    EXPECT_TRUE(one_.awaitVideo() == whole_);
    EXPECT_EQ(listener_.await(3), (std::vector<int>{1, 9, 1}));
}

TEST_F(AVManagers, GoOnWhileTheDeviceIsAskedForSound) {
    device_.tell("media delay=20");
    device_.tell("321 silent times=1");
    manager_->addConsumer(&one_);
    manager_->open();
    one_.awaitVideo(1);
    std::atomic<bool> isOver{false};
    std::thread asking([&] {
        // With no reply to 321 this call waits until it gives up with -213. The 30 pictures
        // awaited meanwhile must arrive before that, or isOver would be true.
        EXPECT_EQ(manager_->startAudio(), -213);
        isOver = true;
    });
    one_.awaitVideo(30);
    EXPECT_FALSE(isOver);
    asking.join();
}

TEST_F(AVManagers, DontInsistWhenTheDeviceRefuses) {
    device_.tell("221 result=-507");
    manager_->open();
    EXPECT_EQ(listener_.await(1), std::vector<int>{7});
    // open() answers -11 as long as the thread runs. The first other answer is a second opening,
    // which is refused as well and adds the second 7.
    await("the end of its thread", [&] { return manager_->open() != -11; });
    EXPECT_EQ(listener_.await(2), (std::vector<int>{7, 7})) << "it had ended by itself";
    EXPECT_EQ(manager_->getErrorNo(), -507);
}

TEST(AVManagersOfFullDevices, ConnectAgainWhenThereIsRoom) {
    const Clip clip;
    const OlderDevice device({"--clip", clip.path(), "--full", "1", "--repeats", "100"});
    device.tell("media delay=20");
    RemoteAVManager2 manager(device.account(), 1, 1, 2);
    MessageLog listener;
    manager.setMessageListener(&listener);
    manager.setAutoConnectFlag(true);
    manager.open();
    listener.await(1);
    device.tell("restart");
    // The codes tell of a connection, its break by the restart, one attempt that found no room,
    // and the connection after it.
    EXPECT_EQ(listener.await(4), (std::vector<int>{1, 9, 14, 1}));
}

/// They would otherwise wait ten seconds before they try again.
TEST_F(AVManagers, CloseAtOnceWhileTheyWait) {
    device_.tell("221 result=-9");
    // Twenty rounds that sat out their ten seconds would take 200. The exact size also shows that
    // each opening reports only once.
    for (std::size_t i = 1; i <= 20; ++i) {
        EXPECT_EQ(manager_->open(), 0);
        EXPECT_EQ(listener_.await(i).size(), i);
        manager_->close();
    }
}

TEST_F(AVManagers, ServeCamerasWithOneStreamOverRtp) {
    const Clip clip(Clip::pictures, Clip::forRtp);
    const OlderDevice device({"--clip", clip.path()});
    RemoteAVManager manager(device.account(), 1, 1, VideoEncodeQuality());
    manager.addConsumer(&one_);
    EXPECT_EQ(manager.open(), 0);
    EXPECT_TRUE(one_.awaitVideo() == readFile(clip.path()));
    manager.close();
    EXPECT_EQ(device.heard("101"), 1);
}

TEST_F(AVManagers, AskAgainForSoundThatWasRefused) {
    const OlderDevice device({"--clip", clip_.path(), "--repeats", "100"});
    device.tell("media delay=20");
    device.tell("301 result=-9 times=1");
    quenor::ClockShift clock;
    RemoteAVManager manager(device.account(), 1, 2, VideoEncodeQuality());
    manager.addConsumer(&one_);
    // Sound is asked for before there is a connection. The wish is kept, and the request goes out
    // once the stream is open.
    EXPECT_EQ(manager.startAudio(), 0);
    EXPECT_EQ(manager.open(), 0);
    one_.awaitVideo(10);
    // Ten pictures have come without sound, so the refusal has happened. Moving the clock on then
    // spares the real wait before the next request.
    EXPECT_EQ(one_.sounds.await(0).size(), 0u);
    clock.advance(10'000'000);
    EXPECT_GE(one_.sounds.await(1).size(), 1u);
}

// Global because the callback below captures nothing. Its address also serves as the parameter
// that must come back unchanged.
Log<int> posted;

TEST_F(AVManagers, ServeCamerasWithOneStream) {
    device_.tell("media delay=2");
    VideoEncodeQuality quality;
    RemoteAVManager manager(device_.account(), 1, 2, quality);
    manager.addConsumer(&one_);
    WindowPoster::set([](unsigned window, unsigned message, int state, const void* parameter) {
        // Packs the whole call into one number: window 5, message 6, state 1 and the right
        // parameter give 5000 + 600 + 10 + 1 = 5611.
        posted.add(int(window * 1000 + message * 100) + state * 10 + (parameter == &posted));
    });
    manager.setNotifyWindow(5, 6, &posted);
    EXPECT_EQ(manager.startAudio(), 0);
    EXPECT_EQ(manager.open(), 0);
    EXPECT_TRUE(one_.awaitVideo() == whole_);
    EXPECT_EQ(one_.sounds.await(1)[0], 320);
    unsigned format = 0;
    EXPECT_EQ(manager.getCurrentImageFormatId(format), 0);
    EXPECT_EQ(format, 8u);
    manager.close();
    WindowPoster::set(nullptr);
    EXPECT_EQ(posted.await(1), std::vector<int>{5611});
}

}  // namespace
}  // namespace vexcore
