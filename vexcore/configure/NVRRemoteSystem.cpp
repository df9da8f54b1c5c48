#include "vexcore/NVRRemoteSystem.h"

#include <algorithm>

#include "vexcore/configure/Facade.h"

namespace vexcore {
namespace {

constexpr std::uint8_t recorder = 2;

}  // namespace

NVRRemoteSystem::NVRRemoteSystem() { setKind(recorder); }
NVRRemoteSystem::NVRRemoteSystem(const DeviceInfo& device) : RemoteObject(device) { setKind(recorder); }
NVRRemoteSystem::NVRRemoteSystem(const DeviceInfoEx& device) : RemoteObject(device) { setKind(recorder); }

void NVRRemoteSystem::setTransferProtocol(int protocol) { RemoteObject::setTransferProtocol(facadeProtocol(protocol)); }
void NVRRemoteSystem::setTimeout(int milliseconds) {
    RemoteObject::setTimeout(std::max(milliseconds, facadeTimeoutMs));
}

int NVRRemoteSystem::getSystemInfo(const InetAddr& address, DeviceSummaryInfo& info, int transferProtocol) {
    return RemoteHardwareConfigure::getSystemInfo(address, info, transferProtocol, recorder);
}

}  // namespace vexcore
