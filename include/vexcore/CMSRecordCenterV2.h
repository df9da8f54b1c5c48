#pragma once

#include <memory>
#include <vector>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/RecordDirInfo.h"

namespace vexcore {

/// Records cameras to which it connects itself: each second when a connection breaks, after up to a minute when a
/// device refuses, and anew when nothing has come for 90 seconds. When a device gets another address, close its cameras
/// and open them with that one. A device's id has to be its own; recordings are found by it. Otherwise as
/// CMSRecordCenter:
///
///     CMSRecordCenterV2 centre;
///     centre.setRecordDirInfoList(disks);
///     centre.openRecord(device, 1, 1, group, -1);
///
/// For anything else than recording all the time and without sound, RecordPolicyManager gets the camera's policy then.
class VEXCORE_API CMSRecordCenterV2 {
public:
    CMSRecordCenterV2();
    ~CMSRecordCenterV2();
    CMSRecordCenterV2(const CMSRecordCenterV2&) = delete;
    CMSRecordCenterV2& operator=(const CMSRecordCenterV2&) = delete;

    bool setRecordDirInfoList(const std::vector<RecordDirInfo>& directories);

    /// Doesn't wait for the device: IRecordStateListener hears how it goes. With -1 days, the earliest recordings go
    /// when the disks are full; with days to keep, or 0 for all, full disks end the recording. Codes as CMSRecordCenter
    /// has them; -12 (NoThread) when the system has no thread to give.
    int openRecord(const DeviceInfoEx& device, int cameraId, int streamId, int diskGroupId, int saveDays);
    void closeRecord(const char* deviceId, const char* deviceIp, int cameraId);
    void closeAllRecord();

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
