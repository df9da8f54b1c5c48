/*
 * Drives RecordListeners with alarms and record states and checks what registered listeners hear.
 * Listener turns each call into a line of text, and await() blocks the test until enough lines
 * have come, so expectations compare plain strings in order. Posts made before start() are
 * expected to be kept and told afterwards, which lets several tests queue a known sequence first.
 */
#include "vexcore/recording/RecordListeners.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <condition_variable>
#include <thread>

using namespace vexcore;
using testing::ElementsAre;

namespace {

/// Keeps what it hears as text.
class Listener : public IAlarmListenerEx, public IRecordStateListener {
public:
    int onAlarm(const AlarmInfoEx& alarm) override {
        return hear(std::to_string(alarm.getMajorType()) + "/" + std::to_string(alarm.getMinorType()) + " " +
                    alarm.getSourceId() + alarm.getDescription());
    }
    int onRecordState(const char* deviceId, int cameraId, int state) override {
        // The brackets make a std::string first; deviceId + " " would add two pointers and not
        // compile.
        return hear(deviceId + (" " + std::to_string(cameraId)) + " " + std::to_string(state));
    }
    // Returns a copy, after 20 seconds even if fewer than count were heard, so callers must check
    // what they get. With count 0 it returns at once.
    std::vector<std::string> await(std::size_t count) {
        std::unique_lock guard(mutex_);
        changed_.wait_for(guard, std::chrono::seconds(20), [&] { return heard_.size() >= count; });
        return heard_;
    }
    std::function<void()> during = [] {};

private:
    int hear(const std::string& text) {
        // Runs before mutex_ is taken, so a hook that blocks doesn't hold up await().
        during();
        const std::lock_guard guard(mutex_);
        heard_.push_back(text);
        changed_.notify_all();
        return 0;
    }
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<std::string> heard_;
};

AlarmInfoEx alarm(int minor) {
    AlarmInfoEx alarm;
    alarm.setMinorType(minor);
    return alarm;
}

}  // namespace

TEST(RecordListeners, HearEverythingInItsOrder) {
    Listener first, second;
    RecordListeners listeners;
    listeners.addAlarmListener(&first);
    listeners.addAlarmListener(&second);
    listeners.postAlarm(alarm(1));
    listeners.onDiskAlarm({2, "/mnt/a", "", 3, 1});
    // AnyAttribute leaves the attribute out of the text: "3/mnt/a", where the alarm before gives
    // "3:1/mnt/a".
    listeners.onDiskAlarm({6, "/mnt/a", "disk", 3, StorageListener::AnyAttribute});
    listeners.onClockJump();
    listeners.onLostPlace();
    // Doesn't fit 32 bits: cut down to them it would read 705032704.
    listeners.onSpeed(5'000'000'000);
    ASSERT_TRUE(listeners.start());
    EXPECT_THAT(first.await(6), ElementsAre("1/1 ", "4/2 3:1/mnt/a", "4/6 3/mnt/a", "4/7 ", "4/8 ", "5/5 5000000000"));
    EXPECT_EQ(second.await(6), first.await(6));
}

TEST(RecordListeners, HearOfAStateWhenItChanges) {
    Listener listener;
    RecordListeners listeners;
    ASSERT_TRUE(listeners.start());
    const RecordInfo one("gate", "10.0.0.5", 1), two("gate", "10.0.0.5", 2);
    listeners.postState(one, 0);  // to nobody
    listeners.setStateListener(&listener);
    // Repeats are dropped, leaving 0, -8, 0. The first 0 is still heard, as the one told to nobody
    // doesn't count.
    for (const int state : {0, 0, -8, -8, 0}) listeners.postState(one, state);
    // Camera 2 is heard although camera 1 is at 0 too, so states are compared per camera.
    listeners.postState(two, 0);
    EXPECT_THAT(listener.await(4), ElementsAre("gate 1 0", "gate 1 -8", "gate 1 0", "gate 2 0"));
}

/// Otherwise the last one that is told may not be the present one, which isn't told again.
TEST(RecordListeners, HearOfStatesInTheirOrderWhoeverTellsThem) {
    Listener listener;
    RecordListeners listeners;
    listeners.setStateListener(&listener);
    const RecordInfo camera("gate", "10.0.0.5", 1);
    const auto tell = [&](int state) {
        for (int i = 0; i < 4000; ++i) listeners.postState(camera, state);
    };
    std::thread other(tell, 0);
    tell(-8);
    other.join();
    // Posted after the join, so it is the last and marks the end for the loop below.
    listeners.postState(camera, 5);
    ASSERT_TRUE(listeners.start());
    std::vector<std::string> heard;
    while (heard.empty() || heard.back() != "gate 1 5") heard = listener.await(heard.size() + 1);
    // Two equal neighbours would mean that a change was queued out of order.
    EXPECT_EQ(std::adjacent_find(heard.begin(), heard.end()), heard.end());
}

TEST(RecordListeners, MayBeRemovedWithinTheirCalls) {
    Listener listener;
    RecordListeners listeners;
    listener.during = [&] {
        listeners.clearAlarmListeners();
        listeners.setStateListener(nullptr);
    };
    listeners.addAlarmListener(&listener);
    listeners.setStateListener(&listener);
    ASSERT_TRUE(listeners.start());
    listeners.postAlarm(alarm(1));
    listeners.postAlarm(alarm(2));
    EXPECT_THAT(listener.await(1), ElementsAre("1/1 "));
    Listener other;
    listeners.addAlarmListener(&other);
    listeners.postAlarm(alarm(3));
    std::vector<std::string> heard;  // the second alarm may have waited for somebody
    while (heard.empty() || heard.back() != "1/3 ") heard = other.await(heard.size() + 1);
    // The third alarm has already reached the other listener, so the second can't come here any
    // more.
    EXPECT_EQ(listener.await(1).size(), 1U);
}

/// Whoever records doesn't wait, and what is told doesn't fill the memory.
TEST(RecordListeners, HoldUpNobodyElse) {
    Listener listener;
    RecordListeners listeners;
    std::mutex busy;
    listener.during = [&] { const std::lock_guard guard(busy); };
    listeners.addAlarmListener(&listener);
    ASSERT_TRUE(listeners.start());
    {
        const std::lock_guard guard(busy);
        // Would never end if posting waited for the listener, as busy is released only afterwards.
        for (int i = 0; i < 30'000; ++i) listeners.postAlarm(alarm(i));
    }
    const auto heard = listener.await(10'000);
    listeners.stop();
    // One alarm in the listener's hands plus 10,000 waiting; the rest of the 30,000 must have been
    // dropped.
    EXPECT_LE(listener.await(0).size(), 10'001U);
    EXPECT_GE(heard.size(), 10'000U);
}
