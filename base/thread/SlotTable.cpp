#include "base/thread/SlotTable.h"

#include <bit>

namespace quenor {

int SlotTable::take(int hint) {
    const std::size_t count = words_.size();
    for (std::size_t step = 0; step < count; ++step) {
        const std::size_t place = (hint / 32 + step) % count;
        std::uint32_t& word = words_[place];
        if (word == UINT32_MAX) continue;
        const int bit = std::countr_one(word);
        word |= 1u << bit;
        return static_cast<int>(place) * 32 + bit;
    }
    return -1;
}

bool SlotTable::release(int slot) {
    if (slot < 0 || slot >= size()) return false;
    std::uint32_t& word = words_[slot / 32];
    const std::uint32_t bit = 1u << slot % 32;
    const bool taken = word & bit;
    word &= ~bit;
    return taken;
}

}  // namespace quenor
