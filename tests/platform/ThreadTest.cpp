#include "platform/Thread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <mutex>

#include "platform/Clock.h"
#include "platform/Lock.h"
#include "platform/ThreadWaker.h"
#include "platform/TimeUnits.h"
#include "tests/Await.h"

namespace quenor {
namespace {

TEST(Thread, IsJoinedBeforeItsNextStartAndAtItsEnd) {
    std::atomic<int> ended = 0;
    const auto body = [&ended] {
        Clock::sleep(Second / 100);
        ++ended;
    };
    {
        Thread thread;
        EXPECT_TRUE(thread.start("a name longer than fifteen characters", body));
        EXPECT_TRUE(thread.start("second", body));
        EXPECT_GE(ended, 1);
    }
    EXPECT_EQ(ended, 2);
}

TEST(Thread, LeavesSignalsToTheApplication) {
    const auto blocked = [](int signal) {
        sigset_t signals;
        pthread_sigmask(SIG_BLOCK, nullptr, &signals);
        return sigismember(&signals, signal) == 1;
    };
    std::atomic<bool> termination = false;
    std::atomic<bool> fault = true;
    Thread thread;
    thread.start("worker", [&] {
        termination = blocked(SIGTERM);
        fault = blocked(SIGSEGV);  // whatever reports crashes needs it
    });
    thread.join();
    EXPECT_TRUE(termination);
    EXPECT_FALSE(fault);
    EXPECT_FALSE(blocked(SIGTERM));
}

TEST(Lock, OwnerMayTakeItAgainAndOthersCannotOpenItNotUnderTsan) {
    Lock lock;
    lock.lock();
    lock.lock();
    lock.unlock();
    std::atomic<bool> entered = false;
    Thread other;
    other.start("other", [&] {
        lock.unlock();
        const std::lock_guard guard(lock);
        entered = true;
    });
    Clock::sleep(Second / 50);
    EXPECT_FALSE(entered);
    lock.unlock();
    other.join();
    EXPECT_TRUE(entered);
}

TEST(Lock, PassesOnWhenItsOwnerEndsNotUnderTsan) {
    Lock lock;
    Thread owner;
    owner.start("owner", [&lock] { lock.lock(); });
    owner.join();
    const std::lock_guard guard(lock);
}

TEST(ThreadWaker, EndsASleepOnce) {
    ThreadWaker waker;
    std::atomic<bool> woken = false;
    const std::int64_t begin = Clock::steady();
    Thread sleeper;
    sleeper.start("sleeper", [&] { woken = waker.sleep(60 * Second); });
    Clock::sleep(Second / 50);
    waker.wake();
    sleeper.join();
    EXPECT_TRUE(woken);
    EXPECT_LT(Clock::steady() - begin, 30 * Second);

    waker.wake();
    EXPECT_TRUE(waker.sleep(60 * Second));
    EXPECT_FALSE(waker.sleep(1));
    waker.wake();
    waker.reset();
    EXPECT_FALSE(waker.sleep(1));
}

TEST(ClockShift, EndsTheSleepOfThreads) {
    ClockShift clock;
    ThreadWaker waker;
    std::atomic<int> slept = 0;
    Thread plain;
    Thread wakeable;
    plain.start("plain", [&] {
        Clock::sleep(3600 * Second);
        ++slept;
    });
    wakeable.start("wakeable", [&] { slept += !waker.sleep(3600 * Second); });
    Clock::sleep(Second / 50);
    EXPECT_EQ(slept, 0);
    await("the end of both sleeps", [&] {
        clock.advance(3600 * Second);  // again and again, as a thread may begin its sleep late
        return slept == 2;
    });
}

}  // namespace
}  // namespace quenor
