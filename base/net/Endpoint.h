#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/NetAddress.h"

namespace quenor {

/// One end of a connection: a numeric address, its port and its IP version. Each record of addresses converts to it.
struct Endpoint {
    std::string address;
    std::uint16_t port = 0;
    IPVersion version = IPVersion::v4;

    static Endpoint of(const NetAddress& address);

    /// Every local address, for binding. An empty address is never taken for it.
    static Endpoint any(IPVersion version, std::uint16_t port = 0);

    /// Reads "192.168.1.10", "192.168.1.10:8000", "fe80::1%eth0" or "[fe80::1%eth0]:8000". Nothing for any other text.
    static std::optional<Endpoint> parse(std::string_view text, std::uint16_t portWhenMissing = 0);

    /// The text that parse reads back, port included.
    std::string toText() const;

    friend bool operator==(const Endpoint&, const Endpoint&) = default;
};

/// For records that hold the IP version as a number: 2 is IPv6, everything else IPv4.
constexpr IPVersion ipVersionOf(int number) { return number == 2 ? IPVersion::v6 : IPVersion::v4; }

}  // namespace quenor
