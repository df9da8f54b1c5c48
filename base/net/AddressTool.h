#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/net/Endpoint.h"

namespace quenor {

// What people and devices write for an address. A port behind it is read too and is 0 when there is none.

/// Only numeric addresses that a device can have: an IPv4 address that ends in 255 is none.
std::optional<Endpoint> checkIPAddress(const std::string& text);

/// Any numeric address; every other text is a host's name, and looking it up may wait for a name server. A name with
/// addresses of both versions gives one of the preferred version.
std::optional<Endpoint> resolveAddress(const std::string& text, std::optional<IPVersion> preferred = {});

/// The addresses of this computer, without those that only it can reach.
std::vector<std::string> localAddresses(IPVersion version);

}  // namespace quenor
