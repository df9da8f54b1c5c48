#include "base/thread/QNMutexChecker.h"

#include <atomic>

namespace quenor {
namespace {

std::atomic<QNMutexChecker*> current{nullptr};

}  // namespace

QNMutexChecker* setQNMutexChecker(QNMutexChecker* checker) { return current = checker; }

QNMutexChecker* getQNMutexChecker() {
    QNMutexChecker* const checker = current;
    return checker ? checker : NullQNMutexChecker::getInstance();
}

}  // namespace quenor
