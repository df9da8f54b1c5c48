#pragma once

#include "base/thread/Singlton.h"

namespace quenor {

class QNMutex;

/// What a program can hang in to watch its mutexes. No mutex calls it by itself.
class QNMutexChecker {
public:
    explicit QNMutexChecker(int id) : id_(id) {}
    virtual ~QNMutexChecker() = default;

    virtual void checkLock(const QNMutex& mutex, int threadId, const char* file, int line) = 0;
    virtual void checkUnlock(const QNMutex& mutex, int threadId, const char* file, int line) = 0;
    int getId() const { return id_; }

private:
    const int id_;
};

class NullQNMutexChecker : public QNMutexChecker, public Singlton<NullQNMutexChecker> {
public:
    NullQNMutexChecker() : QNMutexChecker(210) {}
    void checkLock(const QNMutex&, int, const char*, int) override {}
    void checkUnlock(const QNMutex&, int, const char*, int) override {}
};

/// The checker must outlive its use. Null brings the one back that does nothing.
QNMutexChecker* setQNMutexChecker(QNMutexChecker* checker);
QNMutexChecker* getQNMutexChecker();

}  // namespace quenor
