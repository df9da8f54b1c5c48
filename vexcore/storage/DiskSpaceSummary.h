#pragma once

#include <cstdint>

namespace vexcore {

/// How much room there is for recordings, in bytes, and how full an application lets it get.
struct DiskSpaceSummary {
    std::int64_t total = 0, free = 0;
    int alarmThreshold = 0;  // percent; 0 is any

    bool isTooFull() const {
        const int threshold = alarmThreshold >= 100 ? 95 : alarmThreshold;
        return threshold > 0 && free < total * (100 - threshold) / 100;
    }
};

}  // namespace vexcore
