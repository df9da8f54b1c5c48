#include "base/Results.h"
#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/domain/DataBuffer.h"
#include "pelorus/messages/BackupDeviceInfo.h"
#include "pelorus/messages/BackupDeviceName.h"
#include "pelorus/messages/BackupReq.h"
#include "pelorus/messages/BackupSettingParameter.h"
#include "pelorus/messages/BackupTask.h"
#include "pelorus/messages/BackupTaskQueryReq.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/DiskAbility.h"
#include "pelorus/messages/DiskId.h"
#include "pelorus/messages/DiskParam.h"
#include "pelorus/messages/DiskReport.h"
#include "pelorus/messages/EtFileName.h"
#include "pelorus/messages/EtHoldTypeList.h"
#include "pelorus/messages/EtOperatorType.h"
#include "pelorus/messages/EtResult.h"
#include "pelorus/messages/FTPParam.h"
#include "pelorus/messages/FileAttribute.h"
#include "pelorus/messages/PartitionInfo.h"
#include "pelorus/messages/QNBool.h"
#include "pelorus/messages/QNInterger.h"
#include "pelorus/messages/QNString.h"
#include "pelorus/messages/RaidInfo.h"
#include "pelorus/messages/RecordActionParam.h"
#include "pelorus/messages/RecordInfo.h"
#include "pelorus/messages/RecordMode.h"
#include "pelorus/messages/RecordPolicy.h"
#include "pelorus/messages/RecordState.h"
#include "pelorus/messages/TaskId.h"
#include "pelorus/messages/TimeOut.h"

namespace pelorus {

int DeviceControllerImpl::getDiskAbility(DiskAbility& out, int channel) {
    return read(41275, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setAllDiskParam(const std::vector<DiskParam>& items, int channel) {
    return write(31047, {ChannelId(channel), DiskId(-1), items});
}
int DeviceControllerImpl::setDiskParam(int disk, const DiskParam& item, int channel) {
    return write(31047, {ChannelId(channel), DiskId(disk), std::vector{item}});
}
int DeviceControllerImpl::getAllDiskParam(std::vector<DiskParam>& out, int channel) {
    return read(31048, {ChannelId(channel), DiskId(-1)}, out);
}
int DeviceControllerImpl::getDiskParam(int disk, DiskParam& out, int channel) {
    return readFirst(31048, {ChannelId(channel), DiskId(disk)}, out);
}

int DeviceControllerImpl::getAllDiskReport(std::vector<DiskReport>& out, int channel) {
    return read(31050, {ChannelId(channel), DiskId(-1)}, out);
}
int DeviceControllerImpl::getDiskReport(int disk, DiskReport& out, int channel) {
    return readFirst(31050, {ChannelId(channel), DiskId(disk)}, out);
}

int DeviceControllerImpl::setDiskId(int disk, int channel) { return write(31042, {ChannelId(channel), DiskId(disk)}); }

int DeviceControllerImpl::getAllRaidInfo(std::vector<RaidInfo>& out) { return read(43810, {DiskId(-1)}, out); }
int DeviceControllerImpl::getRaidInfo(int disk, RaidInfo& out) { return readFirst(43810, {DiskId(disk)}, out); }
int DeviceControllerImpl::setAllRaidInfo(const std::vector<RaidInfo>& items) {
    return write(43811, {DiskId(-1), items});
}
int DeviceControllerImpl::setRaidInfo(int disk, const RaidInfo& item) {
    return write(43811, {DiskId(disk), std::vector{item}});
}

int DeviceControllerImpl::setAllRecordPolicy(const std::vector<RecordPolicy>& items) {
    return write(31001, {ChannelId(-1), items});
}
int DeviceControllerImpl::setRecordPolicy(int channel, const RecordPolicy& item) {
    return write(31001, {ChannelId(channel), std::vector{item}});
}
int DeviceControllerImpl::getAllRecordPolicy(std::vector<RecordPolicy>& out, int mode) {
    return read(31002, {ChannelId(-1), RecordMode(mode)}, out);
}
int DeviceControllerImpl::getRecordPolicy(int channel, RecordPolicy& out, int mode) {
    return readFirst(31002, {ChannelId(channel), RecordMode(mode)}, out, quenor::Result::QueueEmpty);
}

int DeviceControllerImpl::getDataBuffer(int channel, int value, int timeout, DataBuffer& out) {
    return read(31041, {ChannelId(channel), TimeOut(timeout), QNInterger(value)}, out);
}

int DeviceControllerImpl::getFTPParam(FTPParam& out, int channel) {
    return readSecret(31052, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setFTPParam(const FTPParam& item, int channel) {
    return write(31054, {ChannelId(channel), enciphered(item)});
}
int DeviceControllerImpl::setFTPParamWithResult(const FTPParam& item, int& result, int channel) {
    return readValue(31055, {ChannelId(channel), enciphered(item)}, &EtResult::getCode, result);
}

int DeviceControllerImpl::setEtHoldTypeList(const std::vector<int>& types, int channel) {
    return write(18001, {ChannelId(channel), EtHoldTypeList(types)});
}

int DeviceControllerImpl::setRecordActionParam(int channel, const RecordActionParam& item) {
    return write(17012, {ChannelId(channel), item});
}
int DeviceControllerImpl::getRecordActionParam(int channel, RecordActionParam& out) {
    return read(17013, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::operateEtFileName(const EtFileName& item) { return write(16001, {item, operation(1)}); }

int DeviceControllerImpl::getAllRecordState(std::vector<RecordState>& out) { return read(15011, {ChannelId(-1)}, out); }
int DeviceControllerImpl::getRecordState(int channel, RecordState& out) {
    return readFirst(15011, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getChannelDataBuffer(DataBuffer& out, int channel) {
    return read(32742, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::setBackupSettingParameter(const BackupSettingParameter& item) { return write(42001, {item}); }
int DeviceControllerImpl::getBackupSettingParameter(BackupSettingParameter& out) { return read(42003, {}, out); }

int DeviceControllerImpl::createBackupTask(const BackupTask& item, int& taskId) {
    return readValue(42005, {operation(150), item}, &TaskId::getTaskId, taskId);
}
int DeviceControllerImpl::controlBackupTask(int taskId, bool on) {
    return write(42007, {operation(151), TaskId(taskId), QNBool(on)});
}
int DeviceControllerImpl::startBackupTask(int taskId) {
    return write(42009, {operation(100), BackupReq().setBackupTaskId(taskId).setCtrlType(1)});
}
int DeviceControllerImpl::startAllBackupTask() {
    return write(42009, {operation(103), BackupReq().setBackupTaskId(-1).setCtrlType(1)});
}
int DeviceControllerImpl::stopBackupTask(int taskId) {
    return write(42011, {operation(101), BackupReq().setBackupTaskId(taskId).setCtrlType(0)});
}
int DeviceControllerImpl::stopAllBackupTask() {
    return write(42011, {operation(104), BackupReq().setBackupTaskId(-1).setCtrlType(0)});
}
int DeviceControllerImpl::continueBackupTask(int taskId) {
    return write(42031, {operation(102), BackupReq().setBackupTaskId(taskId).setCtrlType(1)});
}
int DeviceControllerImpl::getAllBackupTask(std::vector<BackupTask>& out) {
    out.clear();
    return read(42013, {operation(153), BackupTaskQueryReq().setBackupTaskId(-1).setQueryType(0)}, out);
}
int DeviceControllerImpl::getAllBackupTaskByQueryType1(std::vector<BackupTask>& out) {
    out.clear();
    return read(42015, {operation(154), BackupTaskQueryReq().setBackupTaskId(-1).setQueryType(1)}, out);
}
int DeviceControllerImpl::getAllBackupTaskByQueryType2(std::vector<BackupTask>& out) {
    out.clear();
    return read(42017, {operation(155), BackupTaskQueryReq().setBackupTaskId(-1).setQueryType(2)}, out);
}
int DeviceControllerImpl::getBackupTask(int taskId, BackupTask& out) {
    return readFirst(42013, {operation(152), BackupTaskQueryReq().setBackupTaskId(taskId).setQueryType(3)}, out,
                     quenor::Result::NoRecords);
}
int DeviceControllerImpl::queryBackupTaskValue(int taskId, int& value) {
    return readValue(42019, {operation(156), BackupTaskQueryReq().setBackupTaskId(taskId).setQueryType(3)},
                     &QNInterger::getValue, value);
}
int DeviceControllerImpl::queryBackupTaskExtraValue(int taskId, int& value) {
    return readValue(42021, {operation(157), BackupTaskQueryReq().setBackupTaskId(taskId).setQueryType(3)},
                     &QNInterger::getValue, value);
}
int DeviceControllerImpl::getAllBackupDeviceInfo(std::vector<BackupDeviceInfo>& out) { return read(41533, {}, out); }
int DeviceControllerImpl::getDirAllFileName(const std::string& device, const std::string& path,
                                            std::vector<std::string>& names) {
    std::vector<QNString> items;
    const int result = read(41535, {BackupDeviceName(device), QNString(path)}, items);
    for (const QNString& item : items) names.push_back(item.getString());
    return result;
}
int DeviceControllerImpl::getDirAllFileAttribute(const std::string& device, const std::string& path,
                                                 std::vector<FileAttribute>& out) {
    return traced(read(46556, {BackupDeviceName(device), QNString(path)}, out), failureLine,
                  "DeviceControllerImpl::getDirAllFileAttribute", 3912);
}

int DeviceControllerImpl::getAllPartitionInfo(int value, std::vector<PartitionInfo>& out) {
    return read(41531, {QNInterger(value)}, out);
}

int DeviceControllerImpl::sendDiskCommand(int disk) { return write(41529, {DiskId(disk)}); }
int DeviceControllerImpl::sendDiskCommandAlt(int disk) { return write(41530, {DiskId(disk)}); }

int DeviceControllerImpl::sendChannelRecordInfo(const RecordInfo& item, int channel) {
    return write(41513, {ChannelId(channel), item});
}
int DeviceControllerImpl::sendChannelRecordInfoAlt(const RecordInfo& item, int channel) {
    return write(41514, {ChannelId(channel), item});
}
int DeviceControllerImpl::sendRecordInfo(const RecordInfo& item) { return write(41522, {item}); }
int DeviceControllerImpl::queryRecordInfoValue(const RecordInfo& item, int& value) {
    return readValue(41517, {item}, &QNInterger::getValue, value);
}
int DeviceControllerImpl::setRecordInfoFlagOn(const RecordInfo& item) { return write(41519, {QNBool(true), item}); }
int DeviceControllerImpl::setRecordInfoFlagOff(const RecordInfo& item) { return write(41520, {QNBool(false), item}); }

}  // namespace pelorus
