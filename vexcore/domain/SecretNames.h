#pragma once

#include <span>
#include <string_view>

namespace vexcore {

/// The names of all attributes of records that hold secrets. Produced.
std::span<const std::string_view> secretNames();

}  // namespace vexcore
