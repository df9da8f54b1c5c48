#include "base/thread/ListenerSlot.h"

#include <gtest/gtest.h>

#include <atomic>
#include <barrier>
#include <functional>
#include <stdexcept>

#include "platform/ThreadWaker.h"
#include "tests/Await.h"

using namespace quenor;

TEST(ListenerSlot, LetsNobodyGoWhileHeIsCalled) {
    using Listener = std::function<void()>;
    ListenerSlot<Listener> slot;
    ThreadWaker called, goOn;
    std::atomic<bool> ended{false};
    Listener listener = [&] {
        called.wake();
        goOn.sleep(60'000'000);
        ended = true;
    };
    slot.set(&listener);
    std::thread caller([&] { slot.call([](Listener& l) { l(); }); });
    called.sleep(60'000'000);
    std::thread helper([&] { goOn.wake(); });
    slot.set(nullptr);
    EXPECT_TRUE(ended);
    slot.call([](Listener&) { ADD_FAILURE(); });
    caller.join();
    helper.join();

    // One that takes itself away doesn't wait for its own end.
    Listener leaving = [&] { slot.set(nullptr); };
    slot.set(&leaving);
    slot.call([](Listener& l) { l(); });
}

/// It is somebody else's, and the thread that calls it has more to do.
TEST(ListenerSlot, GoesOnWhenAListenerThrows) {
    using Listener = std::function<void()>;
    ListenerSlot<Listener> slot;
    int calls = 0;
    Listener throwing = [&] {
        ++calls;
        throw std::runtime_error("broken");
    };
    slot.set(&throwing);
    for (int i = 0; i < 2; ++i) EXPECT_NO_THROW(slot.call([](Listener& l) { l(); }));
    EXPECT_EQ(calls, 2);
    slot.set(nullptr);
}

/// Whoever replaces a listener may hold what the new one needs.
TEST(ListenerSlot, WaitsForNoCallOfTheNewListener) {
    using Listener = std::function<void()>;
    ListenerSlot<Listener> slot;
    std::atomic<bool> isCalled{false}, isNewCalled{false}, isSet{false};
    Listener former = [&] {
        if (isCalled.exchange(true)) return;
        EXPECT_TRUE(comesTrue([&] { return isNewCalled.load(); }));
    };
    Listener fresh = [&] {
        isNewCalled = true;
        EXPECT_TRUE(comesTrue([&] { return isSet.load(); }));
    };
    slot.set(&former);
    const auto call = [&] { slot.call([](Listener& listener) { listener(); }); };
    std::thread first(call);
    await("a call", [&] { return isCalled.load(); });
    std::thread second([&] {
        while (!isNewCalled) call();
    });
    slot.set(&fresh);
    isSet = true;
    first.join();
    second.join();
}

TEST(ListenerSlot, ListenersMayTakeOneAnotherAwayAtOnce) {
    using Listener = std::function<void()>;
    constexpr int count = 3;
    ListenerSlot<Listener> slots[count];
    Listener listeners[count];
    std::barrier allAreCalled(count);
    std::vector<std::thread> callers;
    for (int i = 0; i < count; ++i) {
        listeners[i] = [&, next = (i + 1) % count] {
            allAreCalled.arrive_and_wait();
            slots[next].set(nullptr);
        };
        slots[i].set(&listeners[i]);
    }
    for (auto& slot : slots) {
        callers.emplace_back([&] { slot.call([](Listener& listener) { listener(); }); });
    }
    for (std::thread& caller : callers) caller.join();
}
