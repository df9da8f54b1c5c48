#include "base/thread/QNMutex.h"

#include <cinttypes>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <system_error>

#include "base/log/DebugPrinter.h"

namespace quenor {
namespace {

[[noreturn]] void throwMissing(const QNMutex* mutex, std::uint32_t key, const char* action, const char* file,
                               int line) {
    char text[128];
    std::snprintf(text, sizeof text, "Mutex(0x%" PRIxPTR ") not initialized(Key=%x),%s at line %d of ",
                  reinterpret_cast<std::uintptr_t>(mutex), key, action, line);
    throw std::runtime_error(text + std::string(file) + " ");
}

}  // namespace

int QNMutexImpl::init() {
    if (isInitialized()) return -1;
    try {
        lock_.emplace();
    } catch (const std::system_error&) {
        return -3;
    }
    key_ = ExistsKey;
    return 0;
}

int QNMutexImpl::lock() {
    if (!isInitialized()) return -2;
    lock_->lock();
    return isInitialized() ? 0 : -2;
}

int QNMutexImpl::unlock() {
    if (!isInitialized()) return -2;
    lock_->unlock();
    return 0;
}

int QNMutex::lock(const char* file, int line) {
    if (!isInitialized()) throwMissing(this, impl_.getKey(), "lock", file, line);
    impl_.lock();
    return 0;
}

int QNMutex::unlock(const char* file, int line) {
    if (!isInitialized()) throwMissing(this, impl_.getKey(), "unlock", file, line);
    impl_.unlock();
    return 0;
}

QNMutexGuard::~QNMutexGuard() {
    try {
        mutex_.unlock();
    } catch (const std::runtime_error& error) {
        DebugPrinter::print(1, "%s\n", error.what());
    }
}

}  // namespace quenor
