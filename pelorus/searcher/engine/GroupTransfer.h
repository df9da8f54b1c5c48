#pragma once

#include <string>

#include "base/net/Endpoint.h"
#include "pelorus/controller/Transfers.h"

namespace pelorus {

/// The multicast group in which devices are searched for and changed. They hear its port and answer to the next one.
quenor::Endpoint deviceGroup(quenor::IPVersion version);

/// By what a group knows an adapter: its address in IPv4, its name behind "%" in IPv6. Empty when it has no address.
std::string groupAddressOf(const std::string& adapter, quenor::IPVersion version);

/// A datagram transfer to a group through one adapter. Opening gives 0 or an error code, -214 without an address there.
class GroupTransfer : public UDPTransfer {
public:
    using UDPTransfer::UDPTransfer;

    /// Sends from the group's own port.
    int openForSearch(const quenor::Endpoint& group, const std::string& adapter);
    /// Hears the answers, whether a device sends them to the group or to this computer alone.
    int openForAnswers(const quenor::Endpoint& group, const std::string& adapter);

private:
    int openAt(const quenor::Endpoint& local, quenor::Endpoint group, const std::string& adapterAddress);
};

}  // namespace pelorus
