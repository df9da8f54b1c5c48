#pragma once

#include <optional>

namespace pelorus {

/// The number of the answer to a command; nothing for a command that devices don't know.
std::optional<int> findCommandResponse(int commandId);

}  // namespace pelorus
