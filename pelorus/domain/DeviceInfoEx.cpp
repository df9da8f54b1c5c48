#include "pelorus/messages/DeviceInfoEx.h"

#include "base/net/AccessAddress.h"

namespace pelorus {

InetAddr DeviceInfoEx::getDeviceAccessAddr() const { return quenor::accessAddressOf(*this); }

}  // namespace pelorus
