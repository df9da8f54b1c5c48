#pragma once

#include <cstdint>
#include <string>

namespace life {

/// Plays the life of a recorder by chance, for so many hours of its own time. Throws a Failure.
void playLife(std::uint64_t seed, std::int64_t hours, const std::string& folder);

}  // namespace life
