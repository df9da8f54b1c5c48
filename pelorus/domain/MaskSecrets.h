#pragma once

#include <string>
#include <string_view>

namespace pelorus {

/// The text of messages as a trace may show it: stars for the values of attributes that hold names, passwords and keys.
std::string maskSecrets(std::string_view xml);

}  // namespace pelorus
