#pragma once

#include <array>
#include <memory>
#include <mutex>

#include "base/thread/ReferenceRecord.h"

namespace quenor {

/// Knows every object that a safe pointer owns. Its records lie on shelves, and a thread takes them from one of its
/// own, so that threads don't slow each other down when they make objects.
class SafePointerRegistry {
public:
    static constexpr int MaxObjects = 20'096;

    /// The registry of the process. It is never destroyed, as safe pointers may live until the very end.
    static SafePointerRegistry& getInstance();

    SafePointerRegistry();
    ~SafePointerRegistry();

    /// Enters an object with one reference. Throws QNRuntimeError when there are too many.
    ReferenceRecord& addReference(const void* object, ReferenceRecord::Deleter deleter);

    /// Frees the record for another object. Throws QNRuntimeError when it is free already.
    void removeReference(ReferenceRecord& record);

private:
    struct Shelf;

    Shelf& getShelf(int number);

    static constexpr int ShelfSize = 128, MostShelves = MaxObjects / ShelfSize;
    std::array<std::once_flag, MostShelves> made_;
    std::array<std::unique_ptr<Shelf>, MostShelves> shelves_;
};

}  // namespace quenor
