#include "pelorus/searcher/engine/AddressDoubts.h"

#include <cstdint>

#include "platform/NetAddress.h"

namespace pelorus {
namespace {

std::uint32_t numberOf(const std::string& address) {
    const auto parsed = quenor::NetAddress::parse(address, 0, quenor::IPVersion::v4);
    return parsed ? parsed->ipv4Number() : 0;
}

/// Ones, then zeros.
bool isMask(std::uint32_t mask) { return mask != 0 && (~mask & (~mask + 1)) == 0; }

/// The first and the last address of a network belong to nobody.
bool isHost(std::uint32_t address, std::uint32_t mask) {
    const std::uint32_t host = address & ~mask;
    return host != 0 && host != ~mask;
}

}  // namespace

std::vector<AddressDoubt> findAddressDoubts(const HostNetwork& wanted) {
    const std::uint32_t mask = numberOf(wanted.getLocalSubnetMask());
    if (!isMask(mask)) return {{"msg_DoubtfulMask", wanted.getLocalSubnetMask()}};
    std::vector<AddressDoubt> doubts;
    const std::uint32_t address = numberOf(wanted.getLocalIp()), gateway = numberOf(wanted.getGateway());
    if (!isHost(address, mask)) doubts.push_back({"msg_DoubtfulIP", wanted.getLocalIp()});
    if (!isHost(gateway, mask) || (gateway & mask) != (address & mask)) {
        doubts.push_back({"msg_DoubtfulGateway", wanted.getGateway()});
    }
    return doubts;
}

}  // namespace pelorus
