#pragma once

#include <cstdint>
#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class ManualRecordParameter;
class ManualRecordStatus;
class RecordDirInfo;
class RecordPolicy;
class RecordQualityParam;
class RecordState;

/// When and where a device records, and records by hand.
class VEXCORE_API RemoteRecordConfigure : public virtual RemoteObject {
public:
    RemoteRecordConfigure() = default;
    explicit RemoteRecordConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteRecordConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    int setRecordPolicy(int camera, const RecordPolicy& policy);
    int getRecordPolicy(int camera, RecordPolicy& policy);
    int setRecordPolicy(const char* deviceId, int camera, const RecordPolicy& policy);
    int getRecordPolicy(const char* deviceId, int camera, RecordPolicy& policy);
    int setAllRecordPolicy(const std::vector<RecordPolicy>& policies, std::uint8_t kind = ownKind);
    int getAllRecordPolicy(std::vector<RecordPolicy>& policies, std::uint8_t kind = ownKind);
    int setRecordDirInfo(const std::vector<RecordDirInfo>& folders, std::uint8_t kind = ownKind);
    int getRecordDirInfo(std::vector<RecordDirInfo>& folders, std::uint8_t kind = ownKind);
    int setSnapshotDirInfo(const std::vector<RecordDirInfo>& folders, std::uint8_t kind = ownKind);
    int getSnapshotDirInfo(std::vector<RecordDirInfo>& folders, std::uint8_t kind = ownKind);
    int getRecordQualityParam(int camera, RecordQualityParam& param);
    /// What the names of recordings begin with: at most 128 characters, and the zero byte that ends them.
    int setRecordFileHead(const char* text);
    int getRecordFileHead(char* text);

    int startManualRecord(const ManualRecordParameter& param);
    int stopManualRecord(int camera);
    int getManualRecordStatus(std::vector<ManualRecordStatus>& status);
    int getRecordStateList(std::vector<RecordState>& states);
    int startRecordService();
    int stopRecordService();
    int getRecordServiceState(int& state);
};

}  // namespace vexcore
