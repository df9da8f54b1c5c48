#pragma once

#include <mutex>

#include "base/thread/Singlton.h"
#include "base/thread/SlotTable.h"

namespace quenor {

/// Hands out small numbers, the lowest free one first. For a QNMutexChecker that keeps a table of the mutexes it
/// watches.
class QNMutexIDAlloc : public Singlton<QNMutexIDAlloc> {
public:
    int allocate() {
        const std::lock_guard guard(mutex_);
        const int id = ids_.take();
        if (id >= 0) return id;
        ids_.grow(10);
        return ids_.take();
    }

    void release(int id) {
        const std::lock_guard guard(mutex_);
        ids_.release(id);
    }

private:
    std::mutex mutex_;
    SlotTable ids_;
};

}  // namespace quenor
