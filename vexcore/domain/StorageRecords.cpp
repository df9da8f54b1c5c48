#include "vexcore/BackupTask.h"
#include "vexcore/NasStorageParam.h"
#include "vexcore/RecordBackupParam.h"
#include "vexcore/RecordStorageParam.h"

namespace vexcore {

void NasStorageParam::reset() { *this = NasStorageParam(); }

bool RecordStorageParam::operator==(const RecordStorageParam& other) const {
    return WritePolicy_ == other.WritePolicy_ && SavePolicy_ == other.SavePolicy_;
}

bool RecordBackupParam::operator==(const RecordBackupParam& other) const {
    return FileSize_ == other.FileSize_ && SubDirType_ == other.SubDirType_ && RecordDirInfo_ == other.RecordDirInfo_;
}

bool BackupTask::operator==(const BackupTask& other) const {
    return TaskId_ == other.TaskId_ && BackupPath_ == other.BackupPath_ && CreateTime_ == other.CreateTime_ &&
           Type_ == other.Type_ && FileSize_ == other.FileSize_ && UserName_ == other.UserName_ &&
           PassWord_ == other.PassWord_ && DeviceId_ == other.DeviceId_ && DeviceIp_ == other.DeviceIp_ &&
           DevicePort_ == other.DevicePort_ && CameraId_ == other.CameraId_ && BackupUserName_ == other.BackupUserName_;
}

}  // namespace vexcore
