#pragma once

#include <string>

#include "base/net/AddressTool.h"

namespace quenor {

/// The address in a record of either generation.
template <class InetAddr>
Endpoint toEndpoint(const InetAddr& address) {
    return {address.getIP(), address.getPORT(), ipVersionOf(address.getIPProtoVer())};
}

/// Where a device is reached: at its own address, or at the mapped port of the router before it. The IP version is that
/// of the address found. A text that leads to none, or a host's name that isn't found in time, gives an empty IP, with
/// the version of the device. Another thread can wake `stop` to end the look-up.
template <class DeviceInfo>
auto accessAddressOf(const DeviceInfo& device, int timeoutMs = lookUpMs, const PollWaker* stop = nullptr) {
    auto access = device.getDeviceAddr();
    std::string host = access.getIP();
    if (device.getRouterMappingEnableFlag()) {
        host = device.getRouterAddr();
        access.setPORT(device.getRouterMappingControlPort());
    }
    access.setIP("");
    if (const auto found = resolveAddress(host, ipVersionOf(access.getIPProtoVer()), timeoutMs, stop)) {
        access.setIP(found->address.c_str());
        access.setIPProtoVer(static_cast<int>(found->version));
    }
    return access;
}

}  // namespace quenor
