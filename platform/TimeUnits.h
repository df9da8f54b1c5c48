#pragma once

#include <cstdint>

namespace quenor {

// Clocks and frames count microseconds, calendars and recordings count seconds. So whatever is longer than a second has
// its unit in its name.

inline constexpr std::int64_t Second = 1'000'000;  // microseconds
inline constexpr std::int64_t MicrosecondsPerHour = 3'600 * Second;
inline constexpr std::int64_t MicrosecondsPerDay = 24 * MicrosecondsPerHour;

inline constexpr std::int64_t SecondsPerHour = 3'600;
inline constexpr std::int64_t SecondsPerDay = 24 * SecondsPerHour;

}  // namespace quenor
