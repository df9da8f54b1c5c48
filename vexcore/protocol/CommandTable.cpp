#include "vexcore/protocol/CommandTable.h"

#include <algorithm>
#include <span>

namespace vexcore {
namespace {

// In the order of their numbers.

constexpr CommandRow configureRows[] = {
    {.number = 9, .name = "RS485Device", .isBinary = true},
    {.number = 12, .name = "HostNetwork", .isBinary = true},
    {.number = 14, .name = "NTPParam", .isBinary = true},
    {.number = 15, .name = "PPPoEParam", .isBinary = true},
    {.number = 16, .name = "DDNSParam", .isBinary = true},
    {.number = 41, .name = "FTPParam", .isBinary = true},
    {.number = 46, .name = "BroadcastParam", .isBinary = true},
    {.number = 47, .name = "DevicePort", .isBinary = true},
    {.number = 48, .name = "SMTPParam", .isBinary = true},
    {.number = 66, .name = "HostNetworkList", .hasXmlHead = true},
    {.number = 80, .name = "WebServerPort"},
    {.number = 93, .name = "SMTPParamEx"},
    {.number = 94, .name = "BonjourServiceParam"},
    {.number = 95, .name = "UpnpServiceParam"},
    {.number = 96, .name = "WifiParam"},
    {.number = 97, .name = "WifiHotspotParam"},
    {.number = 98, .name = "WifiStateParam"},
    {.number = 99, .name = "WifiAbilityParam"},
    {.number = 100, .name = "WifiNetworkParam"},
    {.number = 101, .name = "3GPolicyParam"},
    {.number = 102, .name = "3GStateParam"},
    {.number = 103, .name = "3GAbilityParam"},
    {.number = 104, .name = "DDNSProviderList"},
    {.number = 108, .name = "MulticastParam"},
    {.number = 112, .name = "3GNetworkParam"},
    {.number = 113, .name = "NetworkParamList"},
    {.number = 114, .name = "IPFilterParam"},
    {.number = 115, .name = "MTUParam"},
    {.number = 118, .name = "DeviceSecurityParam"},
    {.number = 123, .name = "NTPParamV2"},
    {.number = 124, .name = "DDNSParamV2", .isBinary = true},
    {.number = 417, .name = "DDNSTest", .isBinary = true},
};

constexpr CommandRow commandRows[] = {
    {.number = 2, .name = "LogIn", .isBinary = true},
    {.number = 3, .name = "LogOut", .isBinary = true},
    {.number = 17, .name = "KeepAlive", .isBinary = true},
    {.number = 413, .name = "SMTPTest"},
    {.number = 414, .name = "SMTPTestResult"},
    {.number = 418, .name = "DDNSTestResult"},
};

constexpr CommandRow unknown{.number = 0, .name = ""};

const CommandRow& rowOf(std::span<const CommandRow> rows, int number) {
    const auto found = std::ranges::lower_bound(rows, number, {}, &CommandRow::number);
    return found != rows.end() && found->number == number ? *found : unknown;
}

static_assert(std::ranges::is_sorted(configureRows, {}, &CommandRow::number));
static_assert(std::ranges::is_sorted(commandRows, {}, &CommandRow::number));

}  // namespace

const CommandRow& configureRow(int subCommandId) { return rowOf(configureRows, subCommandId); }
const CommandRow& commandRow(int commandId) { return rowOf(commandRows, commandId); }

}  // namespace vexcore
