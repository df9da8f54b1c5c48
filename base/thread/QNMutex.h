#pragma once

#include <atomic>
#include <cstdint>
#include <optional>

#include "platform/Lock.h"

namespace quenor {

/// A lock with a key word that tells whether it exists. Results: 0, -1 exists already, -2 doesn't exist, -3 cannot be
/// created.
class QNMutexImpl {
public:
    static constexpr std::uint32_t ExistsKey = 0x55AA55AA;
    struct Deferred {};  ///< leaves the creation to a later init()

    QNMutexImpl() { init(); }
    explicit QNMutexImpl(Deferred) {}
    ~QNMutexImpl() { key_ = 0; }
    QNMutexImpl(const QNMutexImpl&) = delete;
    QNMutexImpl& operator=(const QNMutexImpl&) = delete;

    int init();
    bool isInitialized() const { return key_ == ExistsKey; }
    std::uint32_t getKey() const { return key_; }
    int lock();
    int unlock();

private:
    std::optional<Lock> lock_;
    std::atomic<std::uint32_t> key_{0};
};

/// The lock of objects whose calls an application may repeat from inside one: its owner may take it again. Others use
/// std::mutex. Locking one that doesn't exist throws std::runtime_error with the caller's place.
class QNMutex {
public:
    QNMutex() = default;
    explicit QNMutex(QNMutexImpl::Deferred deferred) : impl_(deferred) {}

    int init() { return impl_.init(); }
    bool isInitialized() const { return impl_.isInitialized(); }
    int lock(const char* file = __builtin_FILE(), int line = __builtin_LINE());
    int unlock(const char* file = __builtin_FILE(), int line = __builtin_LINE());

private:
    QNMutexImpl impl_;
};

/// Holds a mutex for as long as its scope lasts: `const QNMutexGuard guard(mutex_);`
class [[nodiscard]] QNMutexGuard {
public:
    explicit QNMutexGuard(QNMutex& mutex, const char* file = __builtin_FILE(), int line = __builtin_LINE())
        : mutex_(mutex) {
        mutex_.lock(file, line);
    }
    ~QNMutexGuard();
    QNMutexGuard(const QNMutexGuard&) = delete;
    QNMutexGuard& operator=(const QNMutexGuard&) = delete;

private:
    QNMutex& mutex_;
};

}  // namespace quenor
