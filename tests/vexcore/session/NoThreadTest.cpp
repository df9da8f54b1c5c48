#include <dlfcn.h>
#include <gtest/gtest.h>
#include <pthread.h>

#include <atomic>
#include <cerrno>

#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/session/Asker.h"

namespace {

std::atomic<long> threadsLeft{1'000'000};

}  // namespace

/// As the system's, until it has no more threads to give.
extern "C" [[gnu::visibility("default")]] int pthread_create(pthread_t* thread, const pthread_attr_t* attributes,
                                                             void* (*run)(void*), void* argument) noexcept {
    static const auto create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
    return threadsLeft-- > 0 ? create(thread, attributes, run, argument) : EAGAIN;
}

namespace vexcore {
namespace {

/// A command that is refused is tried with a new login, and one of the two is given back at once.
TEST(NoThread, LeavesNoLoginBehind) {
    const OlderDevice device;
    Asker asker(device.account());
    ASSERT_EQ(asker.open(), 0);
    device.tell("401/80 result=-512");
    threadsLeft = 1;  // for the new login
    EXPECT_EQ(asker.ask(), -512);
    threadsLeft = 1'000'000;
    EXPECT_EQ(device.countLogins(), 1);
}

}  // namespace
}  // namespace vexcore
