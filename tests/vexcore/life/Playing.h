#pragma once

#include <cstdint>
#include <vector>

#include "tests/vexcore/life/Ledger.h"

namespace life {

/// A picture as a recording has it.
struct Played {
    int number = 0;
    std::int64_t time = 0;  // that the recording tells, of key pictures only
    bool isKey = false;
};

/// What is played of a camera from one second to another; an end of 0 is none. The result is what opening it gives, or
/// what went wrong on the way.
std::vector<Played> play(const Camera& camera, std::int64_t begin, std::int64_t end, int& result);

/// A stretch of time in which something was recorded, as searches tell it.
struct Found {
    std::int64_t begin = 0, end = 0;
    bool isLocked = false;
};
std::vector<Found> search(const Camera& camera, std::int64_t begin, std::int64_t end, int& result);

}  // namespace life
