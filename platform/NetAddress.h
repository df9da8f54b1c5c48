#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

namespace quenor {

/// The numbers are those that devices use.
enum class IPVersion { v4 = 1, v6 = 2 };

/// A numeric address with a port, in the form that the system's socket calls take.
class NetAddress {
public:
    /// Nothing when the text is no address of that version; the empty text is none. Groups of an IPv4 address are
    /// decimal, also with leading zeros. An IPv6 address may carry a zone ("fe80::1%eth0").
    static std::optional<NetAddress> parse(const std::string& text, std::uint16_t port, IPVersion version);

    /// The four groups of an IPv4 address as one number, the first in the highest byte.
    static NetAddress ofIPv4(std::uint32_t number, std::uint16_t port);

    /// Copies one of the system's socket addresses; nothing when it is neither IPv4 nor IPv6.
    static std::optional<NetAddress> copy(const void* socketAddress);

    std::string text() const;
    /// What ofIPv4() takes; 0 for IPv6.
    std::uint32_t ipv4Number() const;
    std::uint16_t port() const;
    IPVersion version() const;
    /// The number of the adapter that an IPv6 zone names, else 0.
    unsigned zone() const;

    /// For the system calls alone.
    void* data() { return bytes_.data(); }
    const void* data() const { return bytes_.data(); }
    unsigned length() const;
    static constexpr unsigned capacity = 128;

private:
    alignas(8) std::array<std::byte, capacity> bytes_{};
};

}  // namespace quenor
