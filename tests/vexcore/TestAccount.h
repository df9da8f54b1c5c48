#pragma once

#include <cstdint>

#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

/// How a simulated device of the older generation is reached.
inline DeviceInfoEx testAccount(std::uint16_t port, const char* deviceId = "SIM-0001") {
    InetAddr address;
    address.setIP("127.0.0.1");
    address.setPORT(port);
    DeviceInfoEx device;
    device.setDeviceAddr(address);
    device.setDeviceID(deviceId);
    device.setUserID("admin");
    device.setPassword("secret");
    return device;
}

}  // namespace vexcore
