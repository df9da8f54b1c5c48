#include "platform/NetAddress.h"

#include <arpa/inet.h>
#include <net/if.h>
#include <netinet/in.h>

#include <cstdlib>
#include <cstring>

namespace quenor {
namespace {

static_assert(sizeof(sockaddr_storage) <= NetAddress::capacity);

// Decimal groups with leading zeros, as people write them; the system's own functions would read "010" as 8.
bool readIPv4(const std::string& text, in_addr& address) {
    std::uint32_t value = 0;
    std::size_t at = 0;
    for (int group = 0; group < 4; ++group) {
        if (group > 0 && (at == text.size() || text[at++] != '.')) return false;
        unsigned number = 0;
        std::size_t digits = 0;
        for (; at < text.size() && text[at] >= '0' && text[at] <= '9'; ++at, ++digits) {
            if (digits == 3) return false;
            number = number * 10 + unsigned(text[at] - '0');
        }
        if (digits == 0 || number > 255) return false;
        value = value << 8 | number;
    }
    address.s_addr = htonl(value);
    return at == text.size();
}

bool readIPv6(const std::string& text, sockaddr_in6& address) {
    const auto percent = text.find('%');
    if (percent != std::string::npos) {
        const std::string zone = text.substr(percent + 1);
        address.sin6_scope_id = if_nametoindex(zone.c_str());
        if (address.sin6_scope_id == 0) address.sin6_scope_id = unsigned(std::strtoul(zone.c_str(), nullptr, 10));
        if (address.sin6_scope_id == 0) return false;
    }
    return inet_pton(AF_INET6, text.substr(0, percent).c_str(), &address.sin6_addr) == 1;
}

}  // namespace

std::optional<NetAddress> NetAddress::parse(const std::string& text, std::uint16_t port, IPVersion version) {
    NetAddress result;
    if (version == IPVersion::v6) {
        auto& address = *static_cast<sockaddr_in6*>(result.data());
        address.sin6_family = AF_INET6;
        address.sin6_port = htons(port);
        if (!readIPv6(text, address)) return std::nullopt;
    } else {
        auto& address = *static_cast<sockaddr_in*>(result.data());
        address.sin_family = AF_INET;
        address.sin_port = htons(port);
        if (!readIPv4(text, address.sin_addr)) return std::nullopt;
    }
    return result;
}

NetAddress NetAddress::ofIPv4(std::uint32_t number, std::uint16_t port) {
    NetAddress result;
    auto& address = *static_cast<sockaddr_in*>(result.data());
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(number);
    return result;
}

std::uint32_t NetAddress::ipv4Number() const {
    return version() == IPVersion::v4 ? ntohl(static_cast<const sockaddr_in*>(data())->sin_addr.s_addr) : 0;
}

std::optional<NetAddress> NetAddress::copy(const void* socketAddress) {
    const int family = static_cast<const sockaddr*>(socketAddress)->sa_family;
    if (family != AF_INET && family != AF_INET6) return std::nullopt;
    NetAddress result;
    std::memcpy(result.data(), socketAddress, family == AF_INET6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in));
    return result;
}

IPVersion NetAddress::version() const {
    return static_cast<const sockaddr*>(data())->sa_family == AF_INET6 ? IPVersion::v6 : IPVersion::v4;
}

std::string NetAddress::text() const {
    char buffer[INET6_ADDRSTRLEN] = {};
    if (version() == IPVersion::v4) {
        inet_ntop(AF_INET, &static_cast<const sockaddr_in*>(data())->sin_addr, buffer, sizeof buffer);
        return buffer;
    }
    inet_ntop(AF_INET6, &static_cast<const sockaddr_in6*>(data())->sin6_addr, buffer, sizeof buffer);
    if (zone() == 0) return buffer;
    char name[IF_NAMESIZE] = {};
    return std::string(buffer) + '%' + (if_indextoname(zone(), name) ? name : std::to_string(zone()));
}

std::uint16_t NetAddress::port() const {
    return ntohs(version() == IPVersion::v6 ? static_cast<const sockaddr_in6*>(data())->sin6_port
                                            : static_cast<const sockaddr_in*>(data())->sin_port);
}

unsigned NetAddress::zone() const {
    return version() == IPVersion::v6 ? static_cast<const sockaddr_in6*>(data())->sin6_scope_id : 0;
}

unsigned NetAddress::length() const { return version() == IPVersion::v6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in); }

}  // namespace quenor
