/*
 * Breaks, restarts and refuses a simulated device under sixteen cameras with automatic
 * reconnection, and checks that they share one login instead of each making its own. watch() opens
 * the cameras, each with its own message log; the tests then disturb the device and wait for the
 * logs to show a return or a refusal. What the device counted, such as how often it heard command
 * "2", proves the sharing. One test ends a whole process to see that it still takes its leave.
 */
#include "vexcore/live/StreamKeeper.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "tests/Await.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/MessageLog.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/RemoteCamera3.h"

namespace vexcore {
namespace {

/// Sixteen streams of one device that connect again by themselves.
class KeptStreams : public testing::Test {
protected:
    void watch(const OlderDevice& device) {
        device.tell("media delay=20");
        for (int i = 0; i < 16; ++i) {
            cameras_.push_back(std::make_unique<RemoteCamera3>(device.account(), 1, 1));
            cameras_.back()->setMessageListener(&listeners_[i]);
            cameras_.back()->setAutoConnectFlag(true);
            EXPECT_EQ(cameras_.back()->open(), 0);
        }
    }
    void awaitMessages(std::size_t count) {
        // The count must match exactly, so a stream that reports a break twice fails here too.
        for (MessageLog& listener : listeners_) EXPECT_EQ(listener.await(count).size(), count);
    }
    void awaitRefusals() {
        for (MessageLog& listener : listeners_) {
            // Looks at the latest code only, because messages of the time before the refusal stay
            // in the log.
            await("a refusal", [&] { return listener.await(1).back() == -508; });
        }
    }

    const Clip clip_;
    const std::vector<std::string> options_{"--clip", clip_.path(), "--repeats", "1000", "--one-login"};
    // Declared before the cameras and so destroyed after them: no camera outlives the log to which
    // it holds a pointer.
    MessageLog listeners_[16];
    std::vector<std::unique_ptr<RemoteCamera3>> cameras_;
};

TEST_F(KeptStreams, KeepOneLoginThroughShortBreaks) {
    const OlderDevice device(options_);
    watch(device);
    awaitMessages(1);
    for (std::size_t i = 1; i <= 8; ++i) {
        device.tell("break");
        awaitMessages(1 + 2 * i);  // that it broke, and that it is there again
    }
    EXPECT_EQ(device.heard("2"), 1);
    // The cameras belong to the fixture and would outlive the device of this test, so they are
    // cleared before asking whether it is left alone.
    cameras_.clear();
    EXPECT_TRUE(device.isLeftAlone());
}

TEST_F(KeptStreams, LogInOnceAfterARestart) {
    const OlderDevice device(options_);
    watch(device);
    awaitMessages(1);
    for (int i = 1; i <= 3; ++i) {
        device.tell("restart");
        awaitMessages(1 + 2 * i);
        // One new login for each restart, not sixteen: after the third the device has heard four
        // in all.
        EXPECT_EQ(device.heard("2"), 1 + i);
    }
    for (MessageLog& listener : listeners_) {
        for (int code : listener.await(1)) EXPECT_TRUE(code == 0 || code == -212) << code;
    }
}

TEST_F(KeptStreams, TryAnOldPasswordOnceForAll) {
    const OlderDevice device(options_);
    watch(device);
    awaitMessages(1);
    device.tell("2 result=-508");
    device.tell("restart");
    awaitRefusals();
    cameras_.clear();
    // The logs still end in -508 from the first round. The added 0 hides it, so that
    // awaitRefusals() waits for a new refusal.
    for (MessageLog& listener : listeners_) listener.codes.add(0);
    // open() still returns 0 in watch() although the password is refused; with automatic
    // connection the refusal arrives as a message.
    watch(device);
    awaitRefusals();
    EXPECT_THAT(device.tell("look refused"), testing::HasSubstr("\"2\": 1"));
}

TEST_F(KeptStreams, TryNoPasswordThatWasRefusedWhileTheyRan) {
    const OlderDevice device(options_);
    watch(device);
    awaitMessages(1);
    device.tell("401/80 result=-512");
    device.tell("2 result=-508");
    Asker asker(device.account());
    EXPECT_EQ(asker.open(), 0);
    // Another user of the same account gets the refusal while the streams are still running. The
    // restart then makes them connect again.
    EXPECT_EQ(asker.ask(), -512);
    device.tell("restart");
    awaitRefusals();
    EXPECT_THAT(device.tell("look refused"), testing::HasSubstr("\"2\": 1"));
}

TEST_F(KeptStreams, SayGoodbyeAtTheEndOfTheProgram) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    // std::atexit takes a plain function, so the lambda below can't capture anything and reaches
    // the device through this static.
    static const OlderDevice* left = nullptr;
    const OlderDevice device(options_);
    const auto endAfterABreak = [&] {
        left = &device;
        // Exit handlers run in reverse order, so this one, registered before the library is used,
        // comes after those that the library adds. Its _Exit replaces the 2 passed below with 0 or
        // 1; a 2 would mean that it never ran.
        std::atexit([] { std::_Exit(left->isLeftAlone() ? 0 : 1); });  // the last to run
        watch(device);
        awaitMessages(1);
        device.tell("break");
        for (const auto& camera : cameras_) camera->close();
        // std::exit doesn't unwind the stack, so the device still exists when the handler asks it.
        std::exit(2);
    };
    EXPECT_EXIT(endAfterABreak(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace vexcore
