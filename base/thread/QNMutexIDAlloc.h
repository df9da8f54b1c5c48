#pragma once

#include "base/thread/Singlton.h"
#include "base/thread/SlotTable.h"
#include "platform/Lock.h"

namespace quenor {

/// Hands out small numbers, the lowest free one first.
class QNMutexIDAlloc : public Singlton<QNMutexIDAlloc> {
public:
    int allocate() {
        const LockGuard guard(lock_);
        const int id = ids_.take();
        if (id >= 0) return id;
        ids_.grow(10);
        return ids_.take();
    }

    void release(int id) {
        const LockGuard guard(lock_);
        ids_.release(id);
    }

private:
    Lock lock_;
    SlotTable ids_;
};

}  // namespace quenor
