#pragma once

#include <concepts>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/thread/QNRuntimeError.h"
#include "base/thread/ReferenceRecord.h"
#include "base/thread/SafePointerReport.h"
#include "base/thread/TypeName.h"

namespace quenor {

/// Owns an object together with its copies; the last one deletes it. Misuse (an empty pointer followed or copied, an
/// object used after its release) throws QNRuntimeError. Copies may be made and released on several threads at once;
/// one variable belongs to one thread at a time.
template <class T>
class SafePointer {
public:
    SafePointer() = default;

    /// Takes the object over. Make one safe pointer of an object, and copy that one.
    explicit SafePointer(T* object) : pointer_(object), object_(object) {
        if (!object) report("Construct from NULL original pointer");
        try {
            record_ = &ReferenceRecord::take(object, &deleteObject);
        } catch (...) {
            delete object;
            throw;
        }
    }

    SafePointer(const SafePointer& other) : SafePointer(other, "Construct from NULL <T>pointer") {}

    /// A pointer to a base of the object shares it with the others.
    template <class U>
    requires(!std::same_as<U, T> && std::convertible_to<U*, T*>) SafePointer(const SafePointer<U>& other)
        : SafePointer(other, "Construct from NULL <U>pointer") {}

    SafePointer(SafePointer&& other) noexcept
        : pointer_(std::exchange(other.pointer_, nullptr)), object_(other.object_), record_(other.record_) {}

    SafePointer& operator=(const SafePointer& other) {
        if (this == &other) return *this;
        if (!other.pointer_) report("Assigned NULL <T>pointer");
        SafePointer old(other);  // taken first: this pointer may own the place where the other one lies
        std::swap(pointer_, old.pointer_);
        std::swap(object_, old.object_);
        std::swap(record_, old.record_);
        if (!old.release()) throw QNRuntimeError(StaleRelease);
        return *this;
    }

    ~SafePointer() {
        if (!release()) DebugPrinter::print(1, "%s\n", StaleRelease);
    }

    T* operator->() const {
        if (!pointer_) report("Use NULL pointer ->");
        return pointer_;
    }

    T& operator*() const {
        if (!pointer_) report("Use NULL pointer *");
        return *pointer_;
    }

    bool isNull() const { return !pointer_; }
    /// The object without a check, null for an empty pointer.
    T* get() const { return pointer_; }

private:
    template <class U>
    friend class SafePointer;

    static constexpr const char* StaleRelease = "not valid pointer in dec_reference";

    template <class U>
    SafePointer(const SafePointer<U>& other, const char* whenNull)
        : pointer_(other.pointer_), object_(other.object_), record_(other.record_) {
        if (!pointer_) report(whenNull);
        if (!record_->increment(object_)) reportReleased();
    }

    static void deleteObject(const void* object) { delete static_cast<const T*>(object); }

    [[noreturn, gnu::cold, gnu::noinline]] static void report(const char* message) {
        reportSafePointer(typeName<T>(), message);
    }

    [[noreturn, gnu::cold, gnu::noinline]] void reportReleased() const {
        if (record_->getPointer() == object_) report("Already destructed 3");
        throw QNRuntimeError("not valid pointer in inc_reference ");
    }

    /// Lets the object go; false when it was released before.
    bool release() {
        if (!std::exchange(pointer_, nullptr)) return true;
        if (record_->getPointer() != object_) return false;
        record_->decrement();
        return true;
    }

    T* pointer_ = nullptr;
    const void* object_ = nullptr;  // as the record knows it: a base may lie elsewhere in the object
    ReferenceRecord* record_ = nullptr;
};

}  // namespace quenor
