#include "platform/Resolve.h"

#include <netdb.h>

#include <memory>

namespace quenor {

std::optional<NetAddress> resolveHost(const std::string& name, std::optional<IPVersion> preferred) {
    addrinfo* entries = nullptr;
    if (name.empty() || getaddrinfo(name.c_str(), nullptr, nullptr, &entries) != 0) return std::nullopt;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(entries, freeaddrinfo);
    for (const addrinfo* entry = entries; preferred && entry != nullptr; entry = entry->ai_next) {
        const auto address = NetAddress::copy(entry->ai_addr);
        if (address && address->version() == *preferred) return address;
    }
    return NetAddress::copy(entries->ai_addr);
}

}  // namespace quenor
