#include "pelorus/searcher/engine/GroupTransfer.h"

#include "base/net/NetInterfaceTool.h"

namespace pelorus {
namespace {

using quenor::Endpoint;
using quenor::IPVersion;

constexpr int receiveBufferSize = 1 << 20;  // all devices answer at once

}  // namespace

std::string groupAddressOf(const std::string& adapter, IPVersion version) {
    if (version == IPVersion::v6) return "%" + adapter;
    const auto addresses = quenor::NetInterfaceTool::getAdapterIPList(adapter);
    return addresses.empty() ? "" : addresses[0];
}

Endpoint deviceGroup(IPVersion version) { return {version == IPVersion::v6 ? "ff12::1" : "234.5.6.7", 31001, version}; }

int GroupTransfer::openForSearch(const Endpoint& group, const std::string& adapter) {
    const std::string address = groupAddressOf(adapter, group.version);
    Endpoint local = Endpoint::any(group.version, group.port);
    if (group.version == IPVersion::v4) local.address = address;
    return openAt(local, group, address);
}

// Only a socket on every address hears a group.
int GroupTransfer::openForAnswers(const Endpoint& group, const std::string& adapter) {
    const auto port = std::uint16_t(group.port + 1);
    return openAt(Endpoint::any(group.version, port), group, groupAddressOf(adapter, group.version));
}

int GroupTransfer::openAt(const Endpoint& local, Endpoint group, const std::string& adapterAddress) {
    if (adapterAddress.empty()) return -214;
    if (const int result = open()) return result;
    socket_.setReuseAddress(true);
    if (const int result = bind(local)) return result;
    const bool byName = group.version == IPVersion::v6;
    if (byName) group.address += adapterAddress;
    if (!(byName ? socket_.joinMulticastGroup(group) : socket_.joinMulticastGroup(group, adapterAddress))) return -215;
    socket_.setRecvBufferSize(receiveBufferSize);
    return 0;
}

}  // namespace pelorus
