#pragma once

#include "vexcore/RemoteAlarmlinksConfigure.h"
#include "vexcore/RemoteDeviceCtrl.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/RemoteLogManager.h"
#include "vexcore/RemoteRecordConfigure.h"
#include "vexcore/RemoteRecordFileManager.h"

namespace vexcore {

/// All that can be asked of a recorder and set at it, in one object over one connection: what RemoteSystem is for a
/// camera. Recorders read their commands in another form.
class VEXCORE_API NVRRemoteSystem : public RemoteDeviceCtrl,
                                    public RemoteHardwareConfigure,
                                    public RemoteLogManager,
                                    public RemoteRecordFileManager,
                                    public RemoteRecordConfigure,
                                    public RemoteAlarmlinksConfigure {
public:
    NVRRemoteSystem();
    explicit NVRRemoteSystem(const DeviceInfo& device);
    explicit NVRRemoteSystem(const DeviceInfoEx& device);
    NVRRemoteSystem(const NVRRemoteSystem&) = delete;
    NVRRemoteSystem(NVRRemoteSystem&&) noexcept = default;
    NVRRemoteSystem& operator=(const NVRRemoteSystem&) = delete;

    void setDeviceInfo(const DeviceInfo& device) { setDeivceInfo(device); }
    void setDeviceInfo(const DeviceInfoEx& device) { setDeivceInfo(device); }
    /// At least 5000 ms.
    void setTimeout(int milliseconds);

    static int getSystemInfo(const InetAddr& address, DeviceSummaryInfo& info, int transferProtocol);
    using RemoteHardwareConfigure::formatDiskEx;
    int formatDiskEx(const char* name) { return formatDiskEx(name, 4); }
};

}  // namespace vexcore
