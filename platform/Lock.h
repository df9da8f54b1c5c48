#pragma once

#include <pthread.h>

namespace quenor {

/// A lock that its owner may take again. It passes on to the next thread when its owner ends without giving it back,
/// and a thread that doesn't own it cannot open it.
class Lock {
public:
    Lock();
    ~Lock();
    Lock(const Lock&) = delete;
    Lock& operator=(const Lock&) = delete;

    void lock();
    void unlock();

private:
    pthread_mutex_t mutex_;
};

/// Holds a lock for as long as its scope lasts.
class [[nodiscard]] LockGuard {
public:
    explicit LockGuard(Lock& lock) : lock_(lock) { lock_.lock(); }
    ~LockGuard() { lock_.unlock(); }
    LockGuard(const LockGuard&) = delete;
    LockGuard& operator=(const LockGuard&) = delete;

private:
    Lock& lock_;
};

}  // namespace quenor
