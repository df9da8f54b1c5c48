#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/domain/UpdateSoftware.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/DetectServiceCtrlParam.h"
#include "pelorus/messages/DeviceDetectSearchParam.h"
#include "pelorus/messages/DeviceId.h"
#include "pelorus/messages/DeviceName.h"
#include "pelorus/messages/DeviceSummaryInfo.h"
#include "pelorus/messages/DeviceTime.h"
#include "pelorus/messages/DeviceType.h"
#include "pelorus/messages/EtSystemReq.h"
#include "pelorus/messages/EtSystemResp.h"
#include "pelorus/messages/HardwareCapability.h"
#include "pelorus/messages/LanguageAbility.h"
#include "pelorus/messages/LanguageId.h"
#include "pelorus/messages/NVRDeviceAbility.h"
#include "pelorus/messages/NVRTimeRebootParam.h"
#include "pelorus/messages/QNBool.h"
#include "pelorus/messages/QNInterger.h"
#include "pelorus/messages/SensorAbility.h"
#include "pelorus/messages/SoftwareCapability.h"
#include "pelorus/messages/SystemServiceInfo.h"
#include "pelorus/messages/TimeZoneAbility.h"
#include "pelorus/messages/TimeZoneParam.h"
#include "pelorus/messages/UpdateSoftwareDeviceInfo.h"

namespace pelorus {

int DeviceControllerImpl::getHardwareCapability(HardwareCapability& out, int channel) {
    return read(30003, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getSoftwareCapability(SoftwareCapability& out, int channel) {
    return read(30005, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getLanguageAbility(LanguageAbility& out, int channel) {
    return read(30007, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getSensorAbility(int channel, SensorAbility& out) {
    return read(30031, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getTimeZoneAbility(int language, TimeZoneAbility& out, int channel) {
    return read(30033, {ChannelId(channel), LanguageId(language)}, out);
}
int DeviceControllerImpl::getTimeZoneParam(TimeZoneParam& out, int channel) {
    return read(30515, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getTimeZoneParamByValue(int value, TimeZoneParam& out, int channel) {
    return read(30515, {QNInterger(value), ChannelId(channel)}, out);
}
int DeviceControllerImpl::setTimeZoneParam(const TimeZoneParam& item, int channel) {
    return write(30517, {ChannelId(channel), item});
}

int DeviceControllerImpl::getDeviceSummaryInfo(DeviceSummaryInfo& out, int channel) {
    return read(30541, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getDeviceSummaryInfoAlt(DeviceSummaryInfo& out) { return read(40001, {}, out); }

int DeviceControllerImpl::getDeviceName(std::string& name, int channel) {
    return readValue(30502, {ChannelId(channel)}, &DeviceName::getName, name);
}
int DeviceControllerImpl::setDeviceName(const std::string& name, int channel) {
    return write(30520, {ChannelId(channel), DeviceName(name)});
}

int DeviceControllerImpl::getDeviceTime(DeviceTime& out, int channel) { return read(30507, {ChannelId(channel)}, out); }
int DeviceControllerImpl::setDeviceTime(const DeviceTime& item, int channel) {
    return write(30509, {ChannelId(channel), item});
}

int DeviceControllerImpl::setDeviceId(const std::string& id, int channel) {
    return write(30519, {ChannelId(channel), DeviceId(id)});
}
int DeviceControllerImpl::getDeviceId(std::string& id, int channel) {
    return readValue(30521, {ChannelId(channel)}, &DeviceId::getId, id);
}

int DeviceControllerImpl::getLanguageId(int& language, int channel) {
    return readValue(30531, {ChannelId(channel)}, &LanguageId::getLanguageId, language);
}
int DeviceControllerImpl::setLanguageId(int language, int channel) {
    return write(30533, {ChannelId(channel), LanguageId(language)});
}

int DeviceControllerImpl::requestDeviceWorkState(int channel) { return write(18002, {ChannelId(channel)}); }

int DeviceControllerImpl::sendSystemRequest(const std::string& requestText, int channel) {
    return write(30547, {ChannelId(channel), EtSystemReq(requestText), EtSystemResp()});
}

int DeviceControllerImpl::getSystemServiceInfo(SystemServiceInfo& out, int channel) {
    return read(30549, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setSystemServiceInfo(const SystemServiceInfo& item, int channel) {
    return write(30548, {ChannelId(channel), item});
}

int DeviceControllerImpl::getNVRDeviceAbility(NVRDeviceAbility& out) { return read(40003, {}, out); }

int DeviceControllerImpl::triggerDeviceCommand() { return write(40015, {}); }

int DeviceControllerImpl::setDetectServiceMode1Start() {
    return write(40501, {std::vector{DetectServiceCtrlParam().setDetectServiceMode(1).setActionType(1)}});
}
int DeviceControllerImpl::setDetectServiceMode1Stop() {
    return write(40503, {std::vector{DetectServiceCtrlParam().setDetectServiceMode(1).setActionType(0)}});
}
int DeviceControllerImpl::setDetectServiceMode2Start() {
    return write(40505, {std::vector{DetectServiceCtrlParam().setDetectServiceMode(2).setActionType(1)}});
}
int DeviceControllerImpl::setDetectServiceMode2Stop() {
    return write(40507, {std::vector{DetectServiceCtrlParam().setDetectServiceMode(2).setActionType(0)}});
}

int DeviceControllerImpl::setDeviceDetectSearchParam(const DeviceDetectSearchParam& item) {
    return write(40509, {item});
}
int DeviceControllerImpl::getDeviceDetectSearchParam(DeviceDetectSearchParam& out) { return read(40511, {}, out); }

int DeviceControllerImpl::setAllDeviceType(const std::vector<DeviceType>& items) { return write(43501, {items}); }
int DeviceControllerImpl::getAllDeviceType(std::vector<DeviceType>& out) { return read(43503, {}, out); }

int DeviceControllerImpl::setBoolSwitch(bool on) { return write(43607, {QNBool(on)}); }
int DeviceControllerImpl::getBoolSwitch(bool& on) { return readValue(43608, {}, &QNBool::getBool, on); }

int DeviceControllerImpl::triggerBoolSwitchCommand() { return write(43610, {}); }

int DeviceControllerImpl::setNVRTimeRebootParam(const NVRTimeRebootParam& item) { return write(43611, {item}); }
int DeviceControllerImpl::getNVRTimeRebootParam(NVRTimeRebootParam& out) { return read(43613, {}, out); }

int DeviceControllerImpl::getAllUpdateSoftwareDeviceInfo(std::vector<UpdateSoftwareDeviceInfo>& out) {
    return read(46554, {}, out);
}
int DeviceControllerImpl::setUpdateSoftware(const UpdateSoftware& item) {
    return traced(write(46550, {item}), failureLine, "DeviceControllerImpl::setUpdateSoftware", 3933);
}
int DeviceControllerImpl::getUpdateSoftwareStatus(UpdateSoftware& out) {
    return traced(read(46552, {}, out), failureLine, "DeviceControllerImpl::getUpdateSoftwareStatus", 3955);
}

}  // namespace pelorus
