#pragma once

#include <deque>
#include <mutex>

#include "base/thread/ReferenceRecord.h"
#include "base/thread/SlotTable.h"

namespace quenor {

/// Knows every object that a safe pointer owns.
class SafePointerRegistry {
public:
    static constexpr int MaxObjects = 20'096;

    /// The registry of the process. It is never destroyed, as safe pointers may live until the very end.
    static SafePointerRegistry& getInstance();

    SafePointerRegistry();

    /// Enters an object with one reference. Throws QNRuntimeError when there are too many.
    ReferenceRecord& addReference(const void* object, ReferenceRecord::Deleter deleter);

    /// Frees the record for another object. Throws QNRuntimeError when it is free already.
    void removeReference(ReferenceRecord& record);

private:
    void grow();

    std::mutex mutex_;
    std::deque<ReferenceRecord> records_;
    SlotTable slots_;
    int hint_ = 0;
};

}  // namespace quenor
