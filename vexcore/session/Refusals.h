#pragma once

#include <cstdint>

namespace vexcore {

/// Why a device isn't connected, as those see it who try again by themselves.
enum class Refusal {
    none,       ///< the code is our own word for its silence or for a connection that didn't come about
    isBusy,     ///< somebody's login is in the way, maybe one that it will soon have forgotten
    ofAccount,  ///< each try counts towards locking the account
    other,
};
Refusal refusalOf(int code);
inline bool isSilence(int code) { return code != 0 && refusalOf(code) == Refusal::none; }

/// How many microseconds later such a refusal is worth another try, after so many in a row. `usual` is how the one who
/// tries treats silence.
std::int64_t pauseAfter(int code, int refusalsInARow, std::int64_t usual);

}  // namespace vexcore
