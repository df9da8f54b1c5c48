#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace vexcore {

/// LZHUF as devices speak it: the length of the plain bytes, then the published code with its tree rebuilt at 0xFFFF.
std::string packLzhuf(std::string_view bytes);

/// How many plain bytes the packed ones announce; 0 when they are no such bytes.
std::size_t plainLengthOf(std::string_view packed);

/// Nothing for bytes that can't be unpacked, or that announce more than `limit` plain ones.
std::optional<std::string> unpackLzhuf(std::string_view packed, std::size_t limit);

}  // namespace vexcore
