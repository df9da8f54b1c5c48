#pragma once

#include <pthread.h>

namespace quenor {

/// The lock beneath QNMutex; everything else uses std::mutex. Its owner may take it again. It passes on to the next
/// thread when its owner ends without giving it back, and a thread that doesn't own it cannot open it.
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

}  // namespace quenor
