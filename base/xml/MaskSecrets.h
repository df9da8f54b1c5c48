#pragma once

#include <span>
#include <string>
#include <string_view>

namespace quenor {

/// XML as a trace may show it: stars for the values of the attributes with these names. The text may be damaged.
std::string maskSecrets(std::string_view xml, std::span<const std::string_view> names);

}  // namespace quenor
