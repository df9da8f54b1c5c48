#pragma once

#include <optional>
#include <string>

#include "platform/NetAddress.h"

namespace quenor {

class PollWaker;

/// The first address that the system's look-up gives for a host's name, of the preferred version if there is one; the
/// port is 0. Nothing when no name server answers within the limit (milliseconds, negative: none), or as soon as `stop`
/// is woken.
std::optional<NetAddress> resolveHost(const std::string& name, std::optional<IPVersion> preferred, int timeoutMs,
                                      const PollWaker* stop = nullptr);

}  // namespace quenor
