#pragma once

#include <optional>
#include <string>

#include "platform/NetAddress.h"

namespace quenor {

/// The first address that the system's look-up gives for a host's name, of the preferred version if there is one; the
/// port is 0. It may wait for a name server.
std::optional<NetAddress> resolveHost(const std::string& name, std::optional<IPVersion> preferred = {});

}  // namespace quenor
