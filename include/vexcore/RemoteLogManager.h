#pragma once

#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class AlarmInfoExQueryParam;
class AlarmInfoExRecordSet;
class LogInfo;
class LogInfoEx;
class LogRequestParam;
class LogRequestParamEx;
class TimeStruct;

/// Looks into what a device has written down: who did what, and its alarms.
class VEXCORE_API RemoteLogManager : public virtual RemoteObject {
public:
    RemoteLogManager() = default;
    explicit RemoteLogManager(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteLogManager(const DeviceInfoEx& device) : RemoteObject(device) {}

    int querySystemLog(const LogRequestParam& wanted, std::vector<LogInfo>& entries);
    int querySystemLog(const LogRequestParamEx& wanted, std::vector<LogInfoEx>& entries);
    int queryAlarmLog(const AlarmInfoExQueryParam& wanted, std::vector<AlarmInfoExRecordSet>& alarms);
    /// Adds the days with such alarms.
    int getMatchAlarmLogDateList(const AlarmInfoExQueryParam& wanted, std::vector<TimeStruct>& days);
    int getMatchAlarmLogDateList(const std::vector<AlarmInfoExQueryParam>& wanted, std::vector<TimeStruct>& days);
};

}  // namespace vexcore
