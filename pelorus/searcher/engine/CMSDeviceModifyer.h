#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>

#include "base/net/GroupSockets.h"
#include "pelorus/messages/DeviceId.h"
#include "pelorus/messages/HostNetwork.h"
#include "pelorus/messages/User.h"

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
    static quenor::GroupSockets groupSockets(quenor::IPVersion version) {
        const quenor::Endpoint group = quenor::deviceGroup(version);
        const auto answers = std::uint16_t(group.port + 1);
        return {{group}, {.questions = answers, .answers = {answers}}};
    }

    int sendHostNetworkCommand(quenor::GroupSockets& sockets, const std::string& packet);
    int recvResponeCommand(quenor::GroupSockets& sockets, std::uint16_t sequence);
    std::optional<int> readResponse(const std::string& datagram, std::uint16_t sequence, int& failure);

    quenor::GroupSockets ipv4_ = groupSockets(quenor::IPVersion::v4);
    quenor::GroupSockets ipv6_ = groupSockets(quenor::IPVersion::v6);
    std::atomic<bool> interrupted_{false};
};

}  // namespace pelorus
