#include "vexcore/session/Worker.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "platform/ThreadWaker.h"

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

}  // namespace
}  // namespace vexcore
