#include "base/thread/SafePointerRegistry.h"

#include <cinttypes>
#include <cstdio>

#include "base/thread/QNRuntimeError.h"

namespace quenor {

ReferenceRecord& ReferenceRecord::take(const void* object, Deleter deleter) {
    return SafePointerRegistry::getInstance().addReference(object, deleter);
}

void ReferenceRecord::deleteObject() {
    // A misused pointer on another thread may have taken the object back since the count fell to 0. Then that one's
    // release ends it.
    std::uint32_t none = 0;
    if (!count_.compare_exchange_strong(none, Released)) return;
    deleter_(getPointer());
    SafePointerRegistry::getInstance().removeReference(*this);
}

SafePointerRegistry& SafePointerRegistry::getInstance() {
    static SafePointerRegistry& registry = *new SafePointerRegistry;
    return registry;
}

SafePointerRegistry::SafePointerRegistry() { grow(); }

ReferenceRecord& SafePointerRegistry::addReference(const void* object, ReferenceRecord::Deleter deleter) {
    const std::lock_guard guard(mutex_);
    int slot = slots_.take(hint_);
    if (slot < 0) {
        const int firstNew = slots_.size();
        if (firstNew >= MaxObjects) throw QNRuntimeError("too much safe poniter");
        grow();
        slot = slots_.take(firstNew);
    }
    ReferenceRecord& record = records_[slot];
    record.deleter_ = deleter;
    record.pointer_.store(object, std::memory_order_relaxed);
    record.count_.store(1, std::memory_order_release);
    return record;
}

void SafePointerRegistry::removeReference(ReferenceRecord& record) {
    const std::lock_guard guard(mutex_);
    if (!slots_.release(record.index_)) {
        char text[64];
        std::snprintf(text, sizeof text, "double free poniter(0x%08" PRIxPTR ")",
                      reinterpret_cast<std::uintptr_t>(record.getPointer()));
        throw QNRuntimeError(text);
    }
    record.count_.store(ReferenceRecord::Released, std::memory_order_relaxed);
    record.pointer_.store(nullptr, std::memory_order_relaxed);
    hint_ = record.index_;
}

void SafePointerRegistry::grow() {
    for (int i = 0; i < 128; ++i) records_.emplace_back(slots_.size() + i);
    slots_.grow(128 / 32);
}

}  // namespace quenor
