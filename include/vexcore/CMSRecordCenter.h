#pragma once

#include <memory>
#include <vector>

#include "platform/Export.h"
#include "vexcore/CMSRecorder.h"
#include "vexcore/RecordDirInfo.h"

namespace vexcore {

/// Records cameras whose frames an application has. First come the disks, then each camera is opened and recorded all
/// the time, unless RecordPolicyManager gets another policy for it afterwards; then its frames are written.
///
///     CMSRecordCenter centre;
///     centre.setRecordDirInfoList(disks);
///     CMSRecorder recorder;
///     centre.openRecord("gate", "10.0.0.5", 1, group, -1, recorder);
///     recorder.write(&frame);
///
/// A centre's end closes what it has opened, and waits until that is stored when it is the last one.
class VEXCORE_API CMSRecordCenter {
public:
    /// Throws std::bad_alloc when the system has no memory or no thread to give.
    CMSRecordCenter();
    ~CMSRecordCenter();
    CMSRecordCenter(const CMSRecordCenter&) = delete;
    CMSRecordCenter& operator=(const CMSRecordCenter&) = delete;

    /// Where recordings go. An empty list ends what is being written. A default directory is taken, but nothing is
    /// recorded there before it is enabled. The usable space is taken at once, with 0 95 % of what is free: each camera
    /// needs 128 MiB, and as much is held back once. An FTP server doesn't tell what is free, so it needs a number,
    /// less than the account's quota: some servers delete the file with which it is reached. False when one is passed
    /// over: its disk type isn't set, its name is none of that type, or that number is missing.
    bool setRecordDirInfoList(const std::vector<RecordDirInfo>& directories);

    /// Recordings go to the directories of the group and are deleted after so many days, 0 for never; when the disks
    /// are full before, nothing more is recorded. With -1, the earliest go then. -2 (NoRoom) when there is no memory or
    /// no thread for it, -11 (RunsAlready) when the camera is open already, -734 (InvalidDevice) for an id or an
    /// address that no folder can be named after.
    int openRecord(const char* deviceId, const char* deviceIp, int cameraId, int diskGroupId, int saveDays,
                   CMSRecorder& recorder);
    /// What has come is still stored.
    void closeRecord(const char* deviceId, const char* deviceIp, int cameraId);
    /// Closes the cameras of other centres, too.
    void closeAllRecord();

private:
    struct State;
    const std::unique_ptr<State> state_;
};

}  // namespace vexcore
