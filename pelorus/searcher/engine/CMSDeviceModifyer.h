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
    /// 0 when the device has confirmed the change, its own code when it has refused, -213 or -501 without a word from
    /// it, -663 without a cipher key. A refusal that names no device may be anybody's: all of them hear the command.
    /// The IP version is that of the group.
    int setHostNetwork(quenor::IPVersion version, const HostNetwork& wanted, const User& account,
                       const DeviceId& device);

    /// Whether the last call has told the group anything. The device may have obeyed then, whatever the result.
    bool wasSent() const { return wasSent_; }

    /// Ends the call at once, from any thread, and every later one.
    void interrupt();

private:
    static quenor::GroupSockets groupSockets(quenor::IPVersion version) {
        const quenor::Endpoint group = quenor::deviceGroup(version);
        const auto answers = std::uint16_t(group.port + 1);
        return {{group}, {.questions = answers, .answers = {answers}}};
    }

    int sendHostNetworkCommand(quenor::GroupSockets& sockets, const std::string& packet);
    struct Response {
        int code;
        bool isNamed;  ///< it says that it comes from the device that is meant
    };
    int recvResponeCommand(quenor::GroupSockets& sockets, std::uint16_t sequence, const DeviceId& device);
    std::optional<Response> readResponse(const std::string& datagram, std::uint16_t sequence, const DeviceId& device,
                                         int& failure);

    quenor::GroupSockets ipv4_ = groupSockets(quenor::IPVersion::v4);
    quenor::GroupSockets ipv6_ = groupSockets(quenor::IPVersion::v6);
    std::atomic<bool> interrupted_{false};
    bool wasSent_ = false;
};

}  // namespace pelorus
