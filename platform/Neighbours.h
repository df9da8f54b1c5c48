#pragma once

#include <cstdint>
#include <vector>

namespace quenor {

/// An IPv4 network; addresses are numbers as NetAddress::ofIPv4() takes them.
struct IPv4Network {
    std::uint32_t address;
    std::uint32_t mask;

    bool contains(std::uint32_t other) const { return (other & mask) == address; }
};

/// The networks that this machine reaches without a router. An address there that it sends to takes a place in the
/// system's neighbour table for some seconds, whether anybody lives at it or not.
std::vector<IPv4Network> attachedNetworks();

/// How many places that table has. While it is full, the whole machine reaches nobody new.
int neighbourTableSize();

}  // namespace quenor
