#include "platform/Lock.h"

#include <cerrno>
#include <system_error>

namespace quenor {

Lock::Lock() {
    pthread_mutexattr_t kind;
    pthread_mutexattr_init(&kind);
    pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
    const int error = pthread_mutex_init(&mutex_, &kind);
    pthread_mutexattr_destroy(&kind);
    if (error != 0) throw std::system_error(error, std::generic_category(), "cannot create a lock");
}

Lock::~Lock() { pthread_mutex_destroy(&mutex_); }

void Lock::lock() {
    const int error = pthread_mutex_lock(&mutex_);
    if (error == 0) return;
    if (error != EOWNERDEAD) throw std::system_error(error, std::generic_category(), "cannot take a lock");
    pthread_mutex_consistent(&mutex_);
}

void Lock::unlock() { pthread_mutex_unlock(&mutex_); }

}  // namespace quenor
