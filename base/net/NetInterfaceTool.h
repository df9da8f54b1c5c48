#pragma once

#include <string>
#include <vector>

namespace quenor {

/// An adapter and its first IPv4 address.
struct NetInterface {
    std::string address;
    std::string adapterName;

    bool operator==(const NetInterface&) const = default;
};

/// The Ethernet adapters of this computer, on which devices are searched for. Wireless ones are left out.
struct NetInterfaceTool {
    static std::vector<std::string> getAdapterNames();
    /// The adapter's IPv4 addresses; none when it has none or is no Ethernet adapter.
    static std::vector<std::string> getAdapterIPList(const std::string& adapterName);
    /// All that have an address; for who wants to show them, since the searches take the names.
    static std::vector<NetInterface> getNetInterfaces();
};

}  // namespace quenor
