#pragma once

#include <cstdint>
#include <vector>

namespace quenor {

/// Hands out small numbers, each to one holder at a time. It has no lock of its own.
class SlotTable {
public:
    /// Looks for a free number in the 32 around `hint` first, then behind them, then from the start; -1 when all are
    /// taken.
    int take(int hint = 0);

    /// False when the number was free already.
    bool release(int slot);

    /// Adds 32 free numbers for each word.
    void grow(int words) { words_.resize(words_.size() + words); }

    int size() const { return static_cast<int>(words_.size()) * 32; }

private:
    std::vector<std::uint32_t> words_;
};

}  // namespace quenor
