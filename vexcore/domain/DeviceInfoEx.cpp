#include "vexcore/DeviceInfoEx.h"

#include "base/net/AccessAddress.h"

namespace vexcore {

DeviceInfoEx& DeviceInfoEx::operator=(const DeviceInfo& device) {
    DeviceInfoEx fresh;
    fresh.setDeviceAddr(device.getDeviceAddr());
    fresh.setUserID(device.getUserID());
    fresh.setPassword(device.getPassword());
    fresh.setDeviceID(device.getDeviceID());
    fresh.setDeviceName(device.getDeviceName());
    fresh.setDeviceType(device.getDeviceType());
    return *this = fresh;
}

InetAddr DeviceInfoEx::getDeviceAccessAddr() const { return quenor::accessAddressOf(*this); }

}  // namespace vexcore
