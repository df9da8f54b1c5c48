#include "base/thread/SafePointerRegistry.h"

#include <atomic>
#include <bit>
#include <cinttypes>
#include <cstdio>
#include <deque>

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

struct SafePointerRegistry::Shelf {
    explicit Shelf(int number) {
        for (int i = 0; i < ShelfSize; ++i) records.emplace_back(number * ShelfSize + i);
    }

    /// The lowest free record near the last released one; null when all are taken.
    ReferenceRecord* take() {
        const std::size_t first = near.load(std::memory_order_relaxed);
        for (std::size_t step = 0; step < taken.size(); ++step) {
            const std::size_t place = (first + step) % taken.size();
            std::uint32_t bits = taken[place].load(std::memory_order_relaxed);
            while (bits != UINT32_MAX) {
                const int bit = std::countr_one(bits);
                if (taken[place].compare_exchange_weak(bits, bits | 1u << bit, std::memory_order_acquire))
                    return &records[place * 32 + static_cast<std::size_t>(bit)];
            }
        }
        return nullptr;
    }

    std::array<std::atomic<std::uint32_t>, ShelfSize / 32> taken{};  // a bit for each record
    std::atomic<std::size_t> near{0};                                // the word of the last released one
    std::deque<ReferenceRecord> records;
};

SafePointerRegistry::SafePointerRegistry() = default;
SafePointerRegistry::~SafePointerRegistry() = default;

SafePointerRegistry::Shelf& SafePointerRegistry::getShelf(int number) {
    std::call_once(made_[number], [&] { shelves_[number] = std::make_unique<Shelf>(number); });
    return *shelves_[number];
}

ReferenceRecord& SafePointerRegistry::addReference(const void* object, ReferenceRecord::Deleter deleter) {
    constexpr unsigned Beginnings = 32;  // further threads share theirs, so that few shelves lie half empty
    static std::atomic<unsigned> threads{0};
    thread_local const unsigned first = threads.fetch_add(1, std::memory_order_relaxed) % Beginnings;

    for (int step = 0; step < MostShelves; ++step) {
        ReferenceRecord* const record = getShelf((static_cast<int>(first) + step) % MostShelves).take();
        if (record == nullptr) continue;
        record->deleter_ = deleter;
        record->pointer_.store(object, std::memory_order_relaxed);
        record->count_.store(1, std::memory_order_release);
        return *record;
    }
    throw QNRuntimeError("too much safe poniter");
}

void SafePointerRegistry::removeReference(ReferenceRecord& record) {
    Shelf& shelf = getShelf(record.index_ / ShelfSize);
    const std::size_t place = static_cast<std::size_t>(record.index_ % ShelfSize) / 32;
    const std::uint32_t bit = 1u << record.index_ % 32;
    if ((shelf.taken[place].load(std::memory_order_relaxed) & bit) == 0) {
        char text[64];
        std::snprintf(text, sizeof text, "double free poniter(0x%08" PRIxPTR ")",
                      reinterpret_cast<std::uintptr_t>(record.getPointer()));
        throw QNRuntimeError(text);
    }
    record.count_.store(ReferenceRecord::Released, std::memory_order_relaxed);
    record.pointer_.store(nullptr, std::memory_order_relaxed);
    shelf.near.store(place, std::memory_order_relaxed);
    shelf.taken[place].fetch_and(~bit, std::memory_order_release);  // from here on it may be another object's
}

}  // namespace quenor
