/*
 * Lets four detached threads start and destroy searchers and online services without pause while
 * the process runs its exit handlers, to show that what they share outlasts the ordinary end of
 * the program.
 */
#include "vexcore/central/DeviceGroups.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <thread>

#include "tests/Await.h"
#include "tests/OwnNamespace.h"
#include "tests/TwoNetworks.h"
#include "vexcore/CMSDeviceOnlineService.h"
#include "vexcore/CMSDeviceSearcher.h"

namespace vexcore {
namespace {

std::atomic<int> searches{0};

void awaitMore() {
    // Counts from the moment of the call, so the exit handler waits for a hundred further
    // searches.
    await("a hundred searches", [before = searches.load()] { return searches >= before + 100; });
}

TEST(DeviceGroups, AreThereForThreadsThatSearchWhileTheProgramEnds) {
    if (!quenor::isInNamespace(quenor::twoAdapters)) return;
    std::atexit([] {  // the last to run
        awaitMore();
        std::_Exit(0);
    });
    for (int i = 0; i < 4; ++i) {
        std::thread([] {
            for (;; ++searches) {
                CMSDeviceSearcher searcher;
                CMSDeviceOnlineService service;
                searcher.start();
                service.start();
            }
        }).detach();
    }
    awaitMore();
    // The handler replaces this status with 0, so 1 remains if it never gets that far.
    std::exit(1);
}

}  // namespace
}  // namespace vexcore
