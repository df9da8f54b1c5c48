#pragma once

#include <cstdint>
#include <string>

namespace life {

/// Plays the life of a recorder by chance, for so many hours of its own time. Throws a Failure. All that lies in its
/// folder in the end, with its disks, is copied to another one where that has a name.
void playLife(std::uint64_t seed, std::int64_t hours, const std::string& folder, const std::string& kept);

}  // namespace life
