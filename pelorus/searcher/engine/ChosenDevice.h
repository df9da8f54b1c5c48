#pragma once

#include <optional>
#include <set>
#include <string>

#include "pelorus/messages/HostNetwork.h"
#include "pelorus/searcher/engine/FoundDeviceInfo.h"

namespace pelorus {

/// The device that the user has chosen, with what it has told of its settings. All of it belongs to the moment of the
/// choice and changes as a whole: a search that finds the device again, elsewhere or by its second network card,
/// changes nothing here.
struct ChosenDevice {
    FoundDeviceInfo found = {};                 // without an address when none is chosen
    std::optional<HostNetwork> network = {};    // of the card by which it was found; nothing while that is unknown
    std::set<std::string> cardAddresses = {};   // of all its cards
    std::string listedAddress = found.getIp();  // as the list had it then, whatever the device has taken since

    /// Whether somebody else must have given it the address at which searches find it now.
    bool hasMovedTo(const std::string& address) const {
        return address != listedAddress && address != found.getIp() && !cardAddresses.contains(address);
    }
};

}  // namespace pelorus
