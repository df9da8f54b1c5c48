#include "platform/Neighbours.h"

#include <arpa/inet.h>
#include <net/route.h>

#include <algorithm>
#include <fstream>
#include <limits>
#include <string>

#include "platform/Adapter.h"

namespace quenor {
namespace {

// The others, tunnels for instance, need no neighbours.
bool looksForNeighbours(const std::vector<Adapter>& adapters, const std::string& name) {
    const auto adapter = std::ranges::find(adapters, name, &Adapter::name);
    return adapter != adapters.end() &&
           (adapter->kind == Adapter::Kind::ethernet || adapter->kind == Adapter::Kind::wireless);
}

}  // namespace

std::vector<IPv4Network> attachedNetworks() {
    const std::vector<Adapter> adapters = listAdapters();
    std::vector<IPv4Network> networks;
    std::ifstream routes("/proc/net/route");
    routes.ignore(std::numeric_limits<std::streamsize>::max(), '\n');  // the names of the columns
    std::string adapter, unread;
    std::uint32_t address, gateway, flags, mask;
    while (routes >> adapter >> std::hex >> address >> gateway >> flags >> unread >> unread >> unread >> mask) {
        routes.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
        const bool attached = (flags & (RTF_UP | RTF_GATEWAY | RTF_REJECT)) == RTF_UP;
        if (attached && looksForNeighbours(adapters, adapter)) networks.push_back({ntohl(address), ntohl(mask)});
    }
    return networks;
}

int neighbourTableSize() {
    int size = 1024;  // what systems have unless somebody changed it; not every program may read it
    std::ifstream("/proc/sys/net/ipv4/neigh/default/gc_thresh3") >> size;
    return size > 0 ? size : 1024;
}

}  // namespace quenor
