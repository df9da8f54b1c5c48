#include "vexcore/RemoteSystem.h"

#include <tuple>

#include "base/time/DateTime.h"
#include "platform/TimeUnits.h"
#include "vexcore/CameraDevice.h"
#include "vexcore/DeviceSecurityParam.h"
#include "vexcore/DiskAlarmParamV2.h"
#include "vexcore/IPFilterParam.h"
#include "vexcore/NetworkAlarmParam.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {
namespace {

bool isBetween(int value, int least, int most) { return value >= least && value <= most; }
bool isInterval(int seconds) { return isBetween(seconds, 10, quenor::SecondsPerDay); }

}  // namespace

void RemoteSystem::setTimeout(int milliseconds) {
    RemoteObject::setTimeout(milliseconds > 0 ? milliseconds : Timeouts::answer);
}

int RemoteSystem::getSystemInfo(const InetAddr& address, DeviceSummaryInfo& info, int transferProtocol) {
    return RemoteHardwareConfigure::getSystemInfo(address, info, transferProtocol);
}

int RemoteSystem::setDeviceTime(std::uint16_t year, std::uint16_t month, std::uint16_t day, std::uint16_t hour,
                                std::uint16_t minute, std::uint16_t second) {
    const std::uint32_t seconds = quenor::makeTime(year, month, day, hour, minute, second);
    const quenor::DateTime time = quenor::secondsToDateTime(seconds);
    const bool exists = std::tie(year, month, day, hour, minute, second) ==
                        std::tie(time.year, time.month, time.day, time.hour, time.minute, time.second);
    if (isOpen() && !exists) return Result::InvalidParameter;
    return setDeviceTime(static_cast<unsigned long>(seconds));
}

int RemoteSystem::getDeviceTime(std::uint16_t& year, std::uint16_t& month, std::uint16_t& day, std::uint16_t& hour,
                                std::uint16_t& minute, std::uint16_t& second) {
    unsigned long seconds = 0;
    if (const int result = getDeviceTime(seconds)) return result;
    const quenor::DateTime time = quenor::secondsToDateTime(static_cast<std::uint32_t>(seconds));
    year = time.year;
    month = time.month;
    day = time.day;
    hour = time.hour;
    minute = time.minute;
    second = time.second;
    return 0;
}

int RemoteSystem::setDiskAlarmParamV2(const DiskAlarmParamV2& param) {
    if (isOpen() && !isInterval(param.getInterval())) return Result::InvalidParameter;
    return RemoteAlarmlinksConfigure::setDiskAlarmParamV2(param);
}

int RemoteSystem::setNetworkAlarmParam(const NetworkAlarmParam& param) {
    if (isOpen() && !isInterval(param.getInterval())) return Result::InvalidParameter;
    return RemoteAlarmlinksConfigure::setNetworkAlarmParam(param);
}

int RemoteSystem::setIPFilterParam(const IPFilterParam& param) {
    if (isOpen() && !isBetween(param.getFilterType(), 1, 2)) return Result::InvalidParameter;
    return RemoteHardwareConfigure::setIPFilterParam(param);
}

int RemoteSystem::setDeviceSecurityParam(const DeviceSecurityParam& param) {
    if (isOpen() && !isBetween(param.getCommunicationSecurityParam().getWebMode(), 1, 3))
        return Result::InvalidParameter;
    return RemoteHardwareConfigure::setDeviceSecurityParam(param);
}

int RemoteSystem::getCameraVideoSystem(int camera, int& videoSystem) {
    CameraDevice device;
    const int result = getCameraDevice(camera, device);
    if (result == 0) videoSystem = device.getVideoSystem();
    return result;
}

int RemoteSystem::lockRecord(const RecordInfo& record) {
    RecordInfo locked = record;
    locked.setLockFlag(true);
    return LockRecord(locked);
}

int RemoteSystem::unlockRecord(const RecordInfo& record) {
    RecordInfo unlocked = record;
    unlocked.setLockFlag(false);
    return LockRecord(unlocked);
}

}  // namespace vexcore
