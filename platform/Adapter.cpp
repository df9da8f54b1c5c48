#include "platform/Adapter.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <net/if_arp.h>
#include <netpacket/packet.h>
#include <unistd.h>

#include <algorithm>
#include <memory>

namespace quenor {
namespace {

bool isWireless(const std::string& name) {
    const std::string folder = "/sys/class/net/" + name;
    return access((folder + "/phy80211").c_str(), F_OK) == 0 || access((folder + "/wireless").c_str(), F_OK) == 0;
}

Adapter::Kind kindOf(const std::string& name, unsigned hardware) {
    if (hardware == ARPHRD_LOOPBACK) return Adapter::Kind::loopback;
    if (hardware != ARPHRD_ETHER) return Adapter::Kind::other;
    return isWireless(name) ? Adapter::Kind::wireless : Adapter::Kind::ethernet;
}

Adapter& adapterOf(std::vector<Adapter>& adapters, const std::string& name) {
    const auto found = std::ranges::find(adapters, name, &Adapter::name);
    if (found != adapters.end()) return *found;
    return adapters.emplace_back(Adapter{name, if_nametoindex(name.c_str()), Adapter::Kind::other, {}});
}

void add(Adapter& adapter, const sockaddr* entry) {
    if (entry->sa_family == AF_PACKET) {
        adapter.kind = kindOf(adapter.name, reinterpret_cast<const sockaddr_ll*>(entry)->sll_hatype);
    } else if (const auto address = NetAddress::copy(entry)) {
        adapter.addresses.push_back(*address);
    }
}

}  // namespace

std::vector<Adapter> listAdapters() {
    std::vector<Adapter> adapters;
    ifaddrs* entries = nullptr;
    if (getifaddrs(&entries) != 0) return adapters;
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(entries, freeifaddrs);
    for (const ifaddrs* entry = entries; entry; entry = entry->ifa_next) {
        // An address with a label of its own ("eth0:1") belongs to the adapter before the colon.
        const std::string name = entry->ifa_name;
        Adapter& adapter = adapterOf(adapters, name.substr(0, name.find(':')));
        if (entry->ifa_addr) add(adapter, entry->ifa_addr);
    }
    return adapters;
}

unsigned adapterWith(const NetAddress& local) {
    if (local.zone() != 0) return local.zone();
    const std::string wanted = local.text();
    for (const Adapter& adapter : listAdapters()) {
        for (const NetAddress& address : adapter.addresses) {
            const std::string text = address.text();
            if (text.substr(0, text.find('%')) == wanted) return adapter.index;
        }
    }
    return 0;
}

}  // namespace quenor
