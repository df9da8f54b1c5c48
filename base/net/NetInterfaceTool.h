#pragma once

#include <string>
#include <vector>

namespace quenor {

/// The Ethernet adapters of this computer, on which devices are searched for. Wireless ones are left out.
struct NetInterfaceTool {
    static std::vector<std::string> getAdapterNames();
    /// The adapter's IPv4 addresses; none when it has none or is no Ethernet adapter.
    static std::vector<std::string> getAdapterIPList(const std::string& adapterName);
};

}  // namespace quenor
