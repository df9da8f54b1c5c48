#pragma once

#include <optional>
#include <string>

#include "platform/NetAddress.h"

namespace quenor {

/// The first address that the system's look-up gives for a host's name; the port is 0. It may wait for a name server.
std::optional<NetAddress> resolveHost(const std::string& name);

}  // namespace quenor
