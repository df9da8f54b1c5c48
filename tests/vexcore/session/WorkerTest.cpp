#include "vexcore/session/Worker.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <thread>

#include "platform/ThreadWaker.h"
#include "vexcore/session/SecuritySessionManager.h"

namespace vexcore {
namespace {

TEST(Worker, MayBeStartedAnewWhileAnotherThreadStopsIt) {
    Worker worker;
    quenor::ThreadWaker waker;
    const Worker::Work untilHalted{.prepare = [&] { waker.reset(); },
                                   .run =
                                       [&] {
                                           while (!waker.sleep(60'000'000)) continue;
                                       },
                                   .halt = [&] { waker.wake(); }};
    constexpr int enough = 100;
    std::atomic<int> started{0};
    std::thread starter([&] {
        while (started < enough) started += worker.start("Restarted", untilHalted) == 0;
    });
    while (started < enough) worker.stop();
    starter.join();
    worker.stop();
    EXPECT_FALSE(worker.isRunning());
}

/// They say goodbye to their devices.
TEST(Worker, HasItsLoginsUntilItHasEnded) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has used nothing of the library yet
    const auto end = [] {
        static std::atomic<bool> hasLogins{false};
        std::atexit([] { std::_Exit(hasLogins ? 0 : 1); });  // the last to run
        static quenor::ThreadWaker waker;
        const auto run = [] {
            while (!waker.sleep(60'000'000)) continue;
            hasLogins = SecuritySessionManager::getInstance()->join({}) != nullptr;
        };
        (new Worker)->start("Last", {.run = run, .halt = [] { waker.wake(); }});
        SecuritySessionManager::getInstance();
        std::exit(2);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace vexcore
