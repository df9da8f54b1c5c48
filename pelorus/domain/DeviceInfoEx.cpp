#include "pelorus/messages/DeviceInfoEx.h"

#include "platform/NetAddress.h"
#include "platform/Resolve.h"

namespace pelorus {

// The IP version stays that of the device, whatever a look-up finds.
InetAddr DeviceInfoEx::getDeviceAccessAddr() const {
    InetAddr access = DeviceAddr_;
    if (RouterMappingEnableFlag_) access.setIP(RouterAddr_).setPORT(RouterMappingControlPort_);
    const auto version = access.getIPProtoVer() == 2 ? quenor::IPVersion::v6 : quenor::IPVersion::v4;
    if (!quenor::NetAddress::parse(access.getIP(), 0, version)) {
        const auto found = quenor::resolveHost(access.getIP());
        access.setIP(found ? found->text() : "");
    }
    return access;
}

}  // namespace pelorus
