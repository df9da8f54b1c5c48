#include "base/thread/QNMutex.h"

#include <gmock/gmock.h>

#include <cinttypes>
#include <cstdio>
#include <stdexcept>

namespace quenor {
namespace {

TEST(QNMutex, ExistsOnceAndIsRecursive) {
    QNMutex mutex;
    EXPECT_EQ(mutex.init(), -1);
    const QNMutexGuard outer(mutex);
    const QNMutexGuard inner(mutex);
}

TEST(QNMutex, MissingOneIsReportedWithTheCallersPlace) {
    QNMutex mutex{QNMutexImpl::Deferred()};
    const auto report = [&mutex](const char* rest) {
        char text[128];
        std::snprintf(text, sizeof text, "Mutex(0x%" PRIxPTR ") not initialized(Key=0),%s ",
                      reinterpret_cast<std::uintptr_t>(&mutex), rest);
        return testing::ThrowsMessage<std::runtime_error>(std::string(text));
    };
    EXPECT_THAT([&] { mutex.lock("x", 12); }, report("lock at line 12 of x"));
    EXPECT_THAT([&] { mutex.unlock("y", 13); }, report("unlock at line 13 of y"));
    EXPECT_THAT([&] { QNMutexGuard(mutex, "a", 5); }, report("lock at line 5 of a"));
    EXPECT_EQ(mutex.init(), 0);
    EXPECT_EQ(mutex.lock(), 0);
    EXPECT_EQ(mutex.unlock(), 0);
}

}  // namespace
}  // namespace quenor
