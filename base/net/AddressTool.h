#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/net/Endpoint.h"

namespace quenor {

class PollWaker;

// What people and devices write for an address. A port behind it is read too and is 0 when there is none.

/// Only numeric addresses that a device can have: an IPv4 address that ends in 255 is none.
std::optional<Endpoint> checkIPAddress(const std::string& text);

/// How long a host's name is looked for unless the caller says so. The system alone would take many seconds.
constexpr int lookUpMs = 3000;

/// Any numeric address; every other text is a host's name, which a name server may have to be asked for: until the
/// limit is over, or another thread wakes `stop`. A name with addresses of both versions gives one of the preferred
/// version.
std::optional<Endpoint> resolveAddress(const std::string& text, std::optional<IPVersion> preferred = {},
                                       int timeoutMs = lookUpMs, const PollWaker* stop = nullptr);

/// The address of this computer that a peer sees; nothing when there is no way to it.
std::optional<Endpoint> localAddressTowards(const Endpoint& peer);

/// The addresses of this computer, without those that only it can reach.
std::vector<std::string> localAddresses(IPVersion version);

}  // namespace quenor
