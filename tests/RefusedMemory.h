#pragma once

#include <atomic>
#include <cstdlib>
#include <new>

namespace quenor {

/// Refuses memory once, as when it runs out for a moment: the allocation after so many others, of whatever thread.
/// One file of a test program includes this, and nothing else there replaces `new`.
class RefusedMemory {
public:
    explicit RefusedMemory(long after) { left_ = after; }
    ~RefusedMemory() { left_ = none; }
    bool hasHappened() const { return left_ < 0; }

    static bool isNow() { return left_ >= 0 && left_-- == 0; }

private:
    static constexpr long none = -1;
    static inline std::atomic<long> left_{none};
};

}  // namespace quenor

[[gnu::noinline]] void* operator new(std::size_t size) {
    void* const memory = quenor::RefusedMemory::isNow() ? nullptr : std::malloc(size == 0 ? 1 : size);
    if (memory == nullptr) throw std::bad_alloc();
    return memory;
}
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return quenor::RefusedMemory::isNow() ? nullptr : std::malloc(size == 0 ? 1 : size);
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, const std::nothrow_t&) noexcept { std::free(memory); }
