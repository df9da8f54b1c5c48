#include "base/net/Endpoint.h"

#include <charconv>

namespace quenor {
namespace {

bool readPort(std::string_view text, std::uint16_t& port) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    return error == std::errc() && end == text.data() + text.size() && port != 0;
}

std::optional<Endpoint> readAs(IPVersion version, std::string_view address, std::uint16_t port) {
    const auto found = NetAddress::parse(std::string(address), port, version);
    if (!found) return std::nullopt;
    return Endpoint::of(*found);
}

}  // namespace

Endpoint Endpoint::of(const NetAddress& address) { return {address.text(), address.port(), address.version()}; }

Endpoint Endpoint::any(IPVersion version, std::uint16_t port) {
    return {version == IPVersion::v6 ? "::" : "0.0.0.0", port, version};
}

std::optional<Endpoint> Endpoint::parse(std::string_view text, std::uint16_t port) {
    const auto colon = text.rfind(':');
    if (text.starts_with('[')) {
        const auto bracket = text.find(']');
        if (bracket == text.npos) return std::nullopt;
        const std::string_view rest = text.substr(bracket + 1);
        if (!rest.empty() && (rest[0] != ':' || !readPort(rest.substr(1), port))) return std::nullopt;
        return readAs(IPVersion::v6, text.substr(1, bracket - 1), port);
    }
    if (colon == text.npos) return readAs(IPVersion::v4, text, port);
    if (text.find(':') != colon) return readAs(IPVersion::v6, text, port);
    if (!readPort(text.substr(colon + 1), port)) return std::nullopt;
    return readAs(IPVersion::v4, text.substr(0, colon), port);
}

std::string Endpoint::toText() const {
    const std::string host = version == IPVersion::v6 ? '[' + address + ']' : address;
    return host + ':' + std::to_string(port);
}

}  // namespace quenor
