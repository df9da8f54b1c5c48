#include <gtest/gtest.h>

#include <memory>
#include <new>

#include "platform/ThreadWaker.h"
#include "platform/TimeUnits.h"
#include "tests/RefusedMemory.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/session/Asker.h"
#include "vexcore/session/SecuritySessionManager.h"
#include "vexcore/session/Worker.h"

namespace vexcore {
namespace {

/// Whichever piece of memory is refused, opening ends, and the next one goes well.
TEST(Memory, MayRunOutForAMomentWhileADeviceIsUsed) {
    const OlderDevice device;
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        SCOPED_TRACE(after);
        bool isOpen = false;
        auto unlucky = std::make_unique<Asker>(device.account());
        {
            const quenor::RefusedMemory refused(after);
            isOpen = unlucky->open() == 0;
            try {
                unlucky->ask();
            } catch (const std::bad_alloc&) {
            }
            unlucky.reset();
            wasRefused = refused.hasHappened();
        }
        Asker asker(device.account());
        ASSERT_EQ(asker.open(), 0);
        ASSERT_EQ(asker.ask(), 0);
        asker.close();
        SecuritySessionManager::getInstance()->keepAlive(0);  // which would come later
        if (isOpen) {
            ASSERT_TRUE(device.isLeftAlone());
        } else {
            device.tell("restart");  // it may have a login whose answer was lost
        }
    }
}

TEST(Memory, MayRunOutForAMomentWhileAWorkerStarts) {
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        SCOPED_TRACE(after);
        quenor::ThreadWaker waker;
        const Worker::Work untilHalted{.run = [&] { waker.sleep(quenor::MicrosecondsPerHour); },
                                       .halt = [&] { waker.wake(); }};
        Worker worker;
        {
            const quenor::RefusedMemory refused(after);
            try {
                worker.start("a name that takes memory", untilHalted);
            } catch (const std::bad_alloc&) {
            }
            worker.stop();
            wasRefused = refused.hasHappened();
        }
        waker.reset();
        ASSERT_EQ(worker.start("Worker", untilHalted), 0);
    }
}

}  // namespace
}  // namespace vexcore
