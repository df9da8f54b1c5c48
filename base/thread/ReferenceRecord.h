#pragma once

#include <atomic>
#include <cstdint>

#include "platform/Export.h"

namespace quenor {

/// What the safe pointers to one object share: their number, the object, and how to delete it. A record is never freed
/// but taken for another object later, so a stale safe pointer finds out instead of following a dangling pointer. It
/// has a cache line of its own, as threads would otherwise slow each other down with objects that they don't share.
class VEXCORE_API ReferenceRecord {
public:
    using Deleter = void (*)(const void* object);

    /// Takes a free record of the process for a new object, with one reference. Throws QNRuntimeError when there are
    /// too many objects.
    static ReferenceRecord& take(const void* object, Deleter deleter);

    explicit ReferenceRecord(int index) : index_(index) {}

    /// Adds a reference; false when the record doesn't hold this object any more.
    bool increment(const void* object) {
        const bool alive = count_.fetch_add(1, std::memory_order_acq_rel) < Released;
        if (alive && getPointer() == object) [[likely]]
            return true;
        if (alive) decrement();  // it was another object's, and may be its last reference by now
        return false;
    }

    /// Drops a reference; the last one deletes the object and frees the record.
    void decrement() {
        if (count_.fetch_sub(1, std::memory_order_acq_rel) == 1) deleteObject();
    }

    const void* getPointer() const { return pointer_.load(std::memory_order_relaxed); }
    int getIndex() const { return index_; }

private:
    friend class SafePointerRegistry;
    static constexpr std::uint32_t Released = 1u << 31;

    void deleteObject();

    alignas(64) std::atomic<std::uint32_t> count_{Released};
    const int index_;
    std::atomic<const void*> pointer_{nullptr};
    Deleter deleter_ = nullptr;
};

}  // namespace quenor
