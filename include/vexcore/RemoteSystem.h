#pragma once

#include <cstdint>

#include "vexcore/RemoteAlarmlinksConfigure.h"
#include "vexcore/RemoteBlindAreaConfigure.h"
#include "vexcore/RemoteDeviceCtrl.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/RemoteLogManager.h"
#include "vexcore/RemoteRecordConfigure.h"
#include "vexcore/RemoteRecordFileManager.h"
#include "vexcore/RemoteSnapshotConfigure.h"
#include "vexcore/RemoteSnapshotFileManager.h"
#include "vexcore/RemoteSnapshotTriggerConfigure.h"

namespace vexcore {

/// All that can be asked of a camera and set at it, in one object over one connection. What stands here is only what
/// differs from the classes that it consists of.
class VEXCORE_API RemoteSystem : public RemoteDeviceCtrl,
                                 public RemoteHardwareConfigure,
                                 public RemoteLogManager,
                                 public RemoteRecordFileManager,
                                 public RemoteRecordConfigure,
                                 public RemoteSnapshotConfigure,
                                 public RemoteAlarmlinksConfigure,
                                 public RemoteSnapshotFileManager,
                                 public RemoteSnapshotTriggerConfigure,
                                 public RemoteBlindAreaConfigure {
public:
    RemoteSystem() = default;
    explicit RemoteSystem(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteSystem(const DeviceInfoEx& device) : RemoteObject(device) {}
    RemoteSystem(const RemoteSystem&) = delete;
    RemoteSystem(RemoteSystem&&) noexcept = default;
    RemoteSystem& operator=(const RemoteSystem&) = delete;

    void setDeviceInfo(const DeviceInfo& device) { setDeivceInfo(device); }
    void setDeviceInfo(const DeviceInfoEx& device) { setDeivceInfo(device); }
    /// 0 and less mean 5000 ms. A trial mail and a disk that is formatted have a minute at least.
    void setTimeout(int milliseconds);

    int getSystemInfo(DeviceSummaryInfo& info) { return getSummaryInfo(info); }
    static int getSystemInfo(const InetAddr& address, DeviceSummaryInfo& info, int transferProtocol);
    using RemoteHardwareConfigure::formatDiskEx;
    int formatDiskEx(const char* name) { return formatDiskEx(name, 1); }

    // Calendar times are UTC.
    using RemoteHardwareConfigure::getDeviceTime;
    using RemoteHardwareConfigure::setDeviceTime;
    int setDeviceTime(std::uint16_t year, std::uint16_t month, std::uint16_t day, std::uint16_t hour,
                      std::uint16_t minute, std::uint16_t second);
    int getDeviceTime(std::uint16_t& year, std::uint16_t& month, std::uint16_t& day, std::uint16_t& hour,
                      std::uint16_t& minute, std::uint16_t& second);

    // These refuse with -8 (InvalidParameter) what no device takes, and don't ask it: intervals are 10 to 86400 s.
    int setDiskAlarmParamV2(const DiskAlarmParamV2& param);
    int setNetworkAlarmParam(const NetworkAlarmParam& param);
    int setIPFilterParam(const IPFilterParam& param);
    int setDeviceSecurityParam(const DeviceSecurityParam& param);

    int getCameraVideoSystem(int camera, int& videoSystem);
    int lockRecord(const RecordInfo& record);
    int unlockRecord(const RecordInfo& record);
    int deleteFtpRecord(const std::vector<std::string>& names) { return deleteFtpRecordFile(names); }
    int setSnapshotParam(int camera, const SnapshotParam& param) { return setSnapshot(camera, param); }
    int getSnapshotParam(int camera, SnapshotParam& param) { return getSnapshot(camera, param); }
    int setAllSnapshotParam(const std::vector<SnapshotParam>& params) { return setAllSnapshot(params); }
    int getAllSnapshotParam(std::vector<SnapshotParam>& params) { return getAllSnapshot(params); }
};

}  // namespace vexcore
