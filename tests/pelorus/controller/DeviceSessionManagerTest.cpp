/*
 * Checks the session manager against simulated devices: heartbeats, lost devices, log-out, lookup
 * and the end of the program. Many of the tests open sessions with createDeviceSession, push the
 * clock on by a minute instead of waiting, start a heartbeat round themselves and count what
 * reached the devices. The manager is one for the whole process and has a thread of its own, so
 * the fixture removes all sessions after each test. The last two tests end a child process in the
 * midst of work.
 */
#include "pelorus/controller/DeviceSessionManager.h"

#include <gtest/gtest.h>
#include <pthread.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "base/Settings.h"
#include "pelorus/controller/DeviceSessionCreator.h"
#include "pelorus/controller/SDK_DeviceController.h"
#include "platform/Clock.h"
#include "tests/Await.h"
#include "tests/pelorus/controller/ScriptedDevice.h"
#include "tests/pelorus/controller/SimulatedDevice.h"

namespace pelorus {
namespace {

using quenor::SafePointer;
using std::chrono::milliseconds;
using std::chrono::steady_clock;

// In microseconds, and a second more than a minute, so that heartbeats are surely due.
constexpr std::int64_t minute = 61'000'000;

/// While it lives, the system has no thread to give: none can have a stack of that size.
class NoThreads {
public:
    // Changes the defaults of the whole process, which threads created from now on get; those that
    // run already go on. The usual ones are kept for the destructor to put back.
    NoThreads() {
        pthread_getattr_default_np(&usual_);
        pthread_attr_t huge;
        pthread_getattr_default_np(&huge);
        pthread_attr_setstacksize(&huge, std::size_t{1} << 60);
        pthread_setattr_default_np(&huge);
        pthread_attr_destroy(&huge);
    }
    ~NoThreads() {
        pthread_setattr_default_np(&usual_);
        pthread_attr_destroy(&usual_);
    }
    NoThreads(const NoThreads&) = delete;
    NoThreads& operator=(const NoThreads&) = delete;

private:
    pthread_attr_t usual_;
};

class DeviceSessionManagerTest : public testing::Test {
protected:
    DeviceSessionManagerTest() { clock_.advance(minute); }  // a computer that has just started awaits no heartbeat yet
    // The manager outlives the fixture, so its sessions must go here. Members are destroyed after
    // this body, so clock_ still exists.
    ~DeviceSessionManagerTest() override { manager_.removeAllSessions(); }

    bool isKnown(int number) {
        SafePointer<SDKSession> session;
        return manager_.findSession(number, session);
    }

    quenor::ClockShift clock_;
    DeviceSessionManager& manager_ = DeviceSessionManager::getInstance();
};

TEST_F(DeviceSessionManagerTest, DeadDevicesDelayNoOthers) {
    constexpr int count = 200;
    constexpr int tenMinutes = 600'000;  // that each dead device would take
    const SimulatedDevice devices(count);
    for (int i = 0; i < count; ++i) {
        int number = 0;
        ASSERT_EQ(createDeviceSession(devices.record(i), tenMinutes, number), 0);
    }
    // Only now, since the devices have to answer the log-in. Every tenth falls silent, 20 in all.
    for (int i = 0; i < count; i += 10) devices.rule("@" + std::to_string(i) + " * silent");

    const int before = devices.count(11007);
    clock_.advance(minute);
    manager_.runHeartbeatRound();
    // Requests to the silent devices count too. If the round waited for each answer, the first
    // dead device would hold up the rest for ten minutes.
    EXPECT_TRUE(comesTrue([&] { return devices.count(11007) >= before + count; }));
    manager_.removeAllSessions();
    EXPECT_TRUE(comesTrue([&] { return devices.count(11003) == count - count / 10; })) << "all but the dead are told";
}

TEST_F(DeviceSessionManagerTest, SendsNothingAfterTheLogOut) {
    quenor::Settings::instance().passwordFieldKey = "0123456789abcdefghijklmnopqrstuvwxyz";
    auto transfer = std::make_unique<ScriptedDevice>();
    // The session owns the device after the move; the session pointer below keeps it alive until
    // the last check.
    const ScriptedDevice& device = *transfer;
    const SafePointer<SDKSession> session(new SDKSession({}, std::move(transfer)));
    const int number = manager_.addSession(session);
    std::atomic<int> busy{0};
    // Each thread has its own pointer to the session and runs until execute fails, which the
    // removal has to bring about, or join would never return.
    const auto work = [&, session] {
        BodyList reply;
        while (session->execute(11004, {}, reply) == 0) ++busy;
    };
    std::thread threads[] = {std::thread(work), std::thread(work), std::thread(work)};
    EXPECT_TRUE(comesTrue([&] { return busy > 100; }));
    EXPECT_TRUE(manager_.removeSession(number));
    for (std::thread& thread : threads) thread.join();
    // The threads have ended, so they add no more requests. A command let through after the
    // log-out would stand behind it.
    EXPECT_EQ(device.requests.back().commandId, 11003);
}

TEST_F(DeviceSessionManagerTest, MakesUpForHeartbeatsWithoutAThread) {
    const SimulatedDevice device;
    int number = 0;
    ASSERT_EQ(createDeviceSession(device.record(), 5000, number), 0);
    manager_.runHeartbeatRound();
    ASSERT_TRUE(comesTrue([&] { return device.count(11007) == 1; }));
    {
        const NoThreads shortage;
        clock_.advance(minute);
        manager_.runHeartbeatRound();
        EXPECT_EQ(device.count(11007), 1);
    }
    // The clock hasn't moved since: the heartbeat that found no thread is still due.
    manager_.runHeartbeatRound();
    EXPECT_TRUE(comesTrue([&] { return device.count(11007) == 2; }));
}

TEST_F(DeviceSessionManagerTest, DropsASessionAfterThreeFailedHeartbeats) {
    const SimulatedDevice devices(2);
    int dead = 0;
    int living = 0;
    ASSERT_EQ(createDeviceSession(devices.record(0), 2500, dead), 0);
    ASSERT_EQ(createDeviceSession(devices.record(1), 5000, living), 0);
    SafePointer<SDKSession> session;
    SafePointer<SDKSession> other;
    ASSERT_TRUE(manager_.findSession(dead, session) && manager_.findSession(living, other));
    // Awaits the total for both devices, which grows by two in each round: 2, 4, 6. Whether a
    // heartbeat failed is known only once it is over, hence the command that follows.
    const auto beat = [&](int heartbeats) {
        manager_.runHeartbeatRound();
        ASSERT_TRUE(comesTrue([&] { return devices.count(11007) == heartbeats; }));
        for (const auto& beaten : {session, other}) {
            BodyList reply;
            ASSERT_EQ(beaten->execute(30521, {}, reply), 0);  // waits for the end of the heartbeat
        }
    };
    beat(2);  // each session's first, which the manager's own thread may have sent already
    const auto beatAfterAMinute = [&](int heartbeats) {
        clock_.advance(minute);
        beat(heartbeats);
    };
    // Two fail and the third is answered, which sets the count of failures back.
    devices.rule("@0 11007 silent times=2");
    for (const int heartbeats : {4, 6, 8}) beatAfterAMinute(heartbeats);
    EXPECT_FALSE(session->isDead()) << "the third was a good one";
    // Now three fail in a row: this marks the session as dead, and the round after that drops it.
    devices.rule("@0 11007 silent");
    for (const int heartbeats : {10, 12, 14}) beatAfterAMinute(heartbeats);
    EXPECT_TRUE(session->isDead());
    manager_.runHeartbeatRound();
    EXPECT_FALSE(isKnown(dead));
    EXPECT_TRUE(isKnown(living));
    EXPECT_EQ(session->sendHeartbeat(), -4);
}

TEST_F(DeviceSessionManagerTest, FindsSessionsByNumberAndByDevice) {
    const SimulatedDevice device;
    int first = 0;
    int second = 0;
    ASSERT_EQ(createDeviceSession(device.record(), 5000, first), 0);
    ASSERT_EQ(createDeviceSession(device.record(), 5000, second), 0);
    EXPECT_EQ(second, first + 1);

    int found = 0;
    SafePointer<SDKSession> session;
    EXPECT_TRUE(manager_.findSession(device.record(), found, session));
    EXPECT_EQ(found, first);
    EXPECT_FALSE(manager_.findSession(device.record().setPassword("other"), found, session));
    DeviceInfoEx record;
    EXPECT_EQ(getSessionDevice(second, record), 0);
    EXPECT_EQ(record, device.record());
    EXPECT_EQ(getSessionDevice(second + 1, record), -3);

    BaseController controller;
    EXPECT_EQ(controller.getSessionId(), -1);
    EXPECT_TRUE(controller.attachSession(first));
    EXPECT_FALSE(controller.attachSession(second + 1));
    // A failed attach leaves the earlier session in place.
    EXPECT_EQ(controller.getSessionId(), first);
}

[[noreturn]] void endUnderHeartbeats() {
    BaseController().attachSession(1);  // so the manager is older, and ends later, than what heartbeats make use of
    // std::exit destroys statics, the youngest first, but no locals. So the devices go before the
    // clock, while heartbeats may still be under way.
    static quenor::ClockShift clock;
    static const SimulatedDevice devices(20);
    for (int i = 0; i < 20; ++i) {
        int number = 0;
        if (createDeviceSession(devices.record(i), 5000, number) != 0) std::_Exit(1);
    }
    clock.advance(minute);
    DeviceSessionManager::getInstance().runHeartbeatRound();
    std::exit(0);
}

[[noreturn]] void endUnderWork() {
    static const auto& devices = *new SimulatedDevice(20);  // threads use it to the very end
    static std::atomic<int> busy{0};
    for (int i = 0; i < 20; ++i) {
        std::thread([device = devices.record(i), i] {
            for (int number = 0;; ++busy) {
                SDK_DeviceController controller;
                std::string id;
                if (createDeviceSession(device, 5000, number) == 0 && controller.attachSession(number)) {
                    for (int asked = 0; asked < 5; ++asked) controller.getDeviceId(id);
                }
                // Half of the threads log out after each turn, the others leave their sessions to
                // the manager, so that the end meets both.
                if (i % 2 == 0) destroyDeviceSession(number);
            }
        }).detach();
    }
    await("work under way", [] { return busy >= 40; });
    std::exit(0);
}

TEST(DeviceSessionManagerDeathTest, LetsTheProgramEndUnderWork) {
    // In this style the child runs the test program anew, so it doesn't start as a fork of a
    // process that has threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(endUnderWork(), testing::ExitedWithCode(0), "");
}

TEST(DeviceSessionManagerDeathTest, LetsTheProgramEndUnderHeartbeats) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(endUnderHeartbeats(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace pelorus
