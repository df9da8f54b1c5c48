#include "pelorus/searcher/engine/DeviceLogin.h"

#include "base/Results.h"
#include "pelorus/controller/DeviceSessionCreator.h"
#include "pelorus/controller/Transfers.h"

namespace pelorus {
namespace {

std::unique_ptr<ITransfer> transferTo(const DeviceInfoEx& device) {
    return std::make_unique<TCPTransfer>(quenor::ipVersionOf(device.getDeviceAddr().getIPProtoVer()));
}

}  // namespace

DeviceLogin::DeviceLogin(const DeviceInfoEx& device) : session_(new SDKSession(device, transferTo(device))) {}

int DeviceLogin::open() {
    int number = 0;
    if (const int result = openDeviceSession(session_, number)) return result;
    return attachSession(number) ? 0 : quenor::Result::NotOpen;
}

void DeviceLogin::close() { destroyDeviceSession(getSessionId()); }

}  // namespace pelorus
