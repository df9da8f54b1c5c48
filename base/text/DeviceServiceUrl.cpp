#include "base/text/DeviceServiceUrl.h"

#include <cstddef>
#include <string_view>

#include "base/text/Conversion.h"
#include "base/text/Strings.h"

namespace quenor {

bool makeDeviceServiceUrl(const std::string& host, std::uint16_t port, std::string& url) {
    // An IPv6 address stands in brackets, or its last part would be taken for the port.
    const bool isIpv6 = host.find(':') != std::string::npos && !host.starts_with('[');
    url = "http://" + (isIpv6 ? "[" + host + "]" : host) + ":" + std::to_string(port) + "/onvif/device_service";
    return true;
}

bool parseDeviceServiceUrl(const std::string& url, std::string& host, std::uint16_t& port) {
    constexpr std::string_view scheme = "http://";
    std::string_view rest = url;
    if (equalsIgnoreCase(rest.substr(0, scheme.size()), scheme)) rest.remove_prefix(scheme.size());
    if (rest.find("://") < rest.find('/')) return false;
    rest = rest.substr(0, rest.find('/'));

    const bool isIpv6 = rest.starts_with('[');
    const std::size_t end = rest.find_first_of(isIpv6 ? "]" : ":");
    const std::string_view name = rest.substr(isIpv6 ? 1 : 0, end - (isIpv6 ? 1 : 0));
    if (name.empty() || (isIpv6 && end == std::string_view::npos)) return false;

    std::string_view digits = end == std::string_view::npos ? "" : rest.substr(end + (isIpv6 ? 1 : 0));
    if (digits.starts_with(':')) digits.remove_prefix(1);
    std::int32_t number = 80;
    if (!digits.empty()) stringToInt(std::string(digits), number);
    if (number < 1 || number > 65535) return false;
    host = name;
    port = static_cast<std::uint16_t>(number);
    return true;
}

}  // namespace quenor
