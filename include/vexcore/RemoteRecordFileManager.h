#pragma once

#include <string>
#include <vector>

#include "vexcore/RemoteObject.h"
#include "vexcore/Results.h"

namespace vexcore {

class RecordFile;
class RecordFileEx;
class RecordFileSearchParam;
class RecordInfo;
class RecordQueryCondition;
class RecordQueryResult;
class RecordSummaryInfo;
class TimeStruct;

/// Finds, locks and deletes the recordings on a device.
class VEXCORE_API RemoteRecordFileManager : public virtual RemoteObject {
public:
    // What isn't open gives -4 (NullPointer) here; as a part of a larger object, what that one gives.
    RemoteRecordFileManager() : RemoteObject(DeviceInfoEx(), Result::NullPointer) {}
    explicit RemoteRecordFileManager(const DeviceInfo& device) : RemoteObject(device, Result::NullPointer) {}
    explicit RemoteRecordFileManager(const DeviceInfoEx& device) : RemoteObject(device, Result::NullPointer) {}

    /// Take this one; queryRecordV2() asks the same in the protocol's second version, for devices that want that.
    int queryRecord(const RecordQueryCondition& wanted, std::vector<RecordQueryResult>& results);
    int queryRecordV2(const RecordQueryCondition& wanted, std::vector<RecordQueryResult>& results);
    /// The files themselves.
    int query(const RecordFileSearchParam& wanted, std::vector<RecordFile>& files);
    /// Adds the days with such recordings.
    int getMatchRecordDateList(const RecordInfo& wanted, std::vector<TimeStruct>& days);
    int getMatchRecordDateList(const std::vector<RecordInfo>& wanted, std::vector<TimeStruct>& days);
    int getRecordSummaryInfo(int camera, RecordSummaryInfo& info);
    /// Locked recordings aren't overwritten. The record's lock flag says whether to lock or to unlock.
    int LockRecord(const RecordInfo& record);
    /// Names have at most 512 bytes; a longer one gives -10 (WrongLength) and deletes nothing.
    int deleteRecordFile(const char* name);

    // What the device has put on an FTP server.
    int queryFtpRecord(const RecordQueryCondition& wanted, std::vector<RecordFileEx>& files);
    int deleteFtpRecordFile(const std::vector<std::string>& names);
};

}  // namespace vexcore
