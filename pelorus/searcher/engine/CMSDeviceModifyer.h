#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <optional>
#include <string>

#include "base/net/SocketReadSelect.h"
#include "pelorus/messages/DeviceId.h"
#include "pelorus/messages/HostNetwork.h"
#include "pelorus/messages/User.h"
#include "pelorus/searcher/engine/GroupTransfer.h"

namespace pelorus {

/// Changes the network settings of one device without a connection to it, so also when its address can't be reached
/// from here: every device behind every adapter hears the command, and the one that it names obeys.
class CMSDeviceModifyer {
public:
    /// 0 when the device has confirmed the change, a device's own code when all that came were refusals, -213 when
    /// nobody has answered, -663 without a cipher key. The IP version is that of the group.
    int setHostNetwork(quenor::IPVersion version, const HostNetwork& wanted, const User& account,
                       const DeviceId& device);

    /// Ends the call at once, from any thread, and every later one.
    void interrupt();

private:
    int sendHostNetworkCommand(const std::string& packet, const quenor::Endpoint& group);
    int recvResponeCommand(std::uint16_t sequence);
    std::optional<int> readResponse(GroupTransfer& transfer, std::uint16_t sequence, int& failure);
    void closeTransfers();

    std::list<GroupTransfer> transfers_;
    quenor::SocketReadSelect select_;
    std::atomic<bool> interrupted_{false};
};

}  // namespace pelorus
