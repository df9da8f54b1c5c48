#include "platform/Resolve.h"

#include <netdb.h>

#include <memory>

namespace quenor {

std::optional<NetAddress> resolveHost(const std::string& name) {
    addrinfo* entries = nullptr;
    if (name.empty() || getaddrinfo(name.c_str(), nullptr, nullptr, &entries) != 0) return std::nullopt;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(entries, freeaddrinfo);
    return NetAddress::copy(entries->ai_addr);
}

}  // namespace quenor
