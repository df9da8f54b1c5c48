#include "vexcore/NVRRemoteSystem.h"

#include <algorithm>

#include "vexcore/protocol/Timeouts.h"

namespace vexcore {

NVRRemoteSystem::NVRRemoteSystem() { setKind(recorderKind); }
NVRRemoteSystem::NVRRemoteSystem(const DeviceInfo& device) : RemoteObject(device) { setKind(recorderKind); }
NVRRemoteSystem::NVRRemoteSystem(const DeviceInfoEx& device) : RemoteObject(device) { setKind(recorderKind); }

void NVRRemoteSystem::setTimeout(int milliseconds) {
    RemoteObject::setTimeout(std::max(milliseconds, Timeouts::answer));
}

int NVRRemoteSystem::getSystemInfo(const InetAddr& address, DeviceSummaryInfo& info, int transferProtocol) {
    return RemoteHardwareConfigure::getSystemInfo(address, info, transferProtocol, recorderKind);
}

}  // namespace vexcore
