#pragma once

#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/controller/IDeviceController.h"

namespace pelorus {

/// One device, as an application works with it: make a session (DeviceSessionCreator.h), attach it, call operations.
/// DeviceControllerImpl tells their results. What it asks of a channel, most of these ask of all.
class SDK_DeviceController : public IDeviceController, private DeviceControllerImpl {
    using Impl = DeviceControllerImpl;
    static constexpr int channel = -1;

public:
    explicit SDK_DeviceController(int kind = 4) : IDeviceController(kind) {}

    using Impl::attachSession, Impl::getSessionId;

    // What takes no channel, or needs one.
    using Impl::getAllUpdateSoftwareDeviceInfo, Impl::setUpdateSoftware, Impl::getUpdateSoftwareStatus,
        Impl::executeRawCommand, Impl::readRawCommand, Impl::sendRawCommand, Impl::setCMSRegisterInfoParam,
        Impl::setInetAddr, Impl::setAlternateInetAddr, Impl::setAllRecordPolicy, Impl::setRecordPolicy,
        Impl::getAllRecordPolicy, Impl::getRecordPolicy, Impl::getDataBuffer, Impl::operateEtFileName,
        Impl::getDirAllFileAttribute, Impl::sendRecordInfo, Impl::setRecordInfoFlagOn, Impl::setRecordInfoFlagOff,
        Impl::checkUserLogin, Impl::getUserPasswordLevel, Impl::setCameraName, Impl::getCameraName,
        Impl::getAllCameraDevice, Impl::setAllCameraDevice, Impl::setMessageControlUIOperate, Impl::setAllAVStreamParam,
        Impl::setChannelAVStreamParam, Impl::setAVStreamParam, Impl::getAllAVStreamParam, Impl::getChannelAVStreamParam,
        Impl::getAVStreamParam, Impl::addBlindAreaParam, Impl::deleteBlindAreaParam, Impl::clearBlindAreaParam,
        Impl::modifyBlindAreaParam, Impl::modifyChannelBlindAreaParam, Impl::getChannelBlindAreaParam,
        Impl::getAllBlindAreaParam, Impl::getBlindAreaParam, Impl::operateBlindAreaParam,
        Impl::setChannelBlindAreaParam, Impl::setAllBlindAreaParam, Impl::getAllCameraSVCStreamParam,
        Impl::setAllCameraSVCStreamParam, Impl::setAllSVCStreamParam, Impl::getAllSVCStreamParam,
        Impl::setSVCStreamParam, Impl::getSVCStreamParam, Impl::setOSDUserParam, Impl::getOSDUserParam,
        Impl::setAllOSDUserParam, Impl::getAllOSDUserParam, Impl::getPTZParamEx, Impl::setPTZParamEx, Impl::getPTZTimer,
        Impl::getAllPTZTimer, Impl::setPTZTimer, Impl::setAllPTZTimer, Impl::setMotionDetectEvent,
        Impl::setAllMotionDetectEvent, Impl::getMotionDetectEvent, Impl::getAllMotionDetectEvent,
        Impl::setManualAlarmParam, Impl::setAlarmOutState;

    // Device: identity, clock, language, services, software, plain commands
    int getHardwareCapability(HardwareCapability& out) { return Impl::getHardwareCapability(channel, out); }
    int getSoftwareCapability(SoftwareCapability& out) { return Impl::getSoftwareCapability(channel, out); }
    int getLanguageAbility(LanguageAbility& out) { return Impl::getLanguageAbility(channel, out); }
    int getTimeZoneAbility(int language, TimeZoneAbility& out) {
        return Impl::getTimeZoneAbility(channel, language, out);
    }
    int getTimeZoneParam(TimeZoneParam& out) { return Impl::getTimeZoneParam(channel, out); }
    int getTimeZoneParamByValue(int value, TimeZoneParam& out) {
        return Impl::getTimeZoneParamByValue(channel, value, out);
    }
    int setTimeZoneParam(const TimeZoneParam& item) { return Impl::setTimeZoneParam(channel, item); }
    int getDeviceSummaryInfo(DeviceSummaryInfo& out) { return Impl::getDeviceSummaryInfo(channel, out); }
    int getDeviceName(std::string& name) { return Impl::getDeviceName(channel, name); }
    int setDeviceName(const std::string& name) { return Impl::setDeviceName(channel, name); }
    int getDeviceTime(DeviceTime& out) { return Impl::getDeviceTime(channel, out); }
    int setDeviceTime(const DeviceTime& item) { return Impl::setDeviceTime(channel, item); }
    int setDeviceId(const std::string& id) { return Impl::setDeviceId(channel, id); }
    int getDeviceId(std::string& id) { return Impl::getDeviceId(channel, id); }
    int getLanguageId(int& language) { return Impl::getLanguageId(channel, language); }
    int setLanguageId(int language) { return Impl::setLanguageId(channel, language); }
    int requestDeviceWorkState() { return Impl::requestDeviceWorkState(channel); }
    int sendSystemRequest(const std::string& requestText) { return Impl::sendSystemRequest(channel, requestText); }
    int getSystemServiceInfo(SystemServiceInfo& out) { return Impl::getSystemServiceInfo(channel, out); }
    int setSystemServiceInfo(const SystemServiceInfo& item) { return Impl::setSystemServiceInfo(channel, item); }

    // Network: addresses, services, wireless, platforms
    int getNetworkAbility(NetworkAbility& out) { return Impl::getNetworkAbility(channel, out); }
    int getQuenorDDNSAbility(QuenorDDNSAbility& out) { return Impl::getQuenorDDNSAbility(channel, out); }
    int getDevicePort(DevicePort& out) { return Impl::getDevicePort(channel, out); }
    int setDevicePort(const DevicePort& item) { return Impl::setDevicePort(channel, item); }
    int getHostNetwork(int netId, int ipVersion, HostNetwork& out) {
        return Impl::getHostNetwork(channel, netId, ipVersion, out);
    }
    int getHostNetworkAlt(int netId, int ipVersion, HostNetwork& out) {
        return Impl::getHostNetworkAlt(channel, netId, ipVersion, out);
    }
    int getAllHostNetwork(std::vector<HostNetwork>& out) { return Impl::getAllHostNetwork(channel, out); }
    int getHostNetworkByIPProtoVer(int ipVersion, HostNetwork& out) {
        return Impl::getHostNetworkByIPProtoVer(channel, ipVersion, out);
    }
    int setHostNetwork(const HostNetwork& item) { return Impl::setHostNetwork(channel, item); }
    int setAllHostNetwork(const std::vector<HostNetwork>& items) { return Impl::setAllHostNetwork(channel, items); }
    int setMTUParam(const MTUParam& item) { return Impl::setMTUParam(channel, item); }
    int getMTUParam(MTUParam& out) { return Impl::getMTUParam(channel, out); }
    int getDDNSParam(DDNSParam& out) { return Impl::getDDNSParam(channel, out); }
    int setDDNSParam(const DDNSParam& item) { return Impl::setDDNSParam(channel, item); }
    int setDDNSParamWithResult(const DDNSParam& item, int& result) {
        return Impl::setDDNSParamWithResult(channel, item, result);
    }
    int getAllDDNSProvider(std::vector<DDNSProvider>& out) { return Impl::getAllDDNSProvider(channel, out); }
    int getNTPParam(NTPParam& out) { return Impl::getNTPParam(channel, out); }
    int setNTPParam(const NTPParam& item) { return Impl::setNTPParam(channel, item); }
    int getPPPoEParam(PPPoEParam& out) { return Impl::getPPPoEParam(channel, out); }
    int setPPPoEParam(const PPPoEParam& item) { return Impl::setPPPoEParam(channel, item); }
    int getBonjourServiceParam(BonjourServiceParam& out) { return Impl::getBonjourServiceParam(channel, out); }
    int setBonjourServiceParam(const BonjourServiceParam& item) { return Impl::setBonjourServiceParam(channel, item); }
    int getUpnpServiceParam(UpnpServiceParam& out) { return Impl::getUpnpServiceParam(channel, out); }
    int setUpnpServiceParam(const UpnpServiceParam& item) { return Impl::setUpnpServiceParam(channel, item); }
    int getMulticastParam(int ipVersion, MulticastParam& out) {
        return Impl::getMulticastParam(channel, ipVersion, out);
    }
    int setMulticastParam(int ipVersion, const MulticastParam& item) {
        return Impl::setMulticastParam(channel, ipVersion, item);
    }
    int setDevicePortMappingParam(const DevicePortMappingParam& item) {
        return Impl::setDevicePortMappingParam(channel, item);
    }
    int getDevicePortMappingParam(DevicePortMappingParam& out) { return Impl::getDevicePortMappingParam(channel, out); }
    int getCMSRegisterInfoParam(CMSRegisterInfoParam& out) { return Impl::getCMSRegisterInfoParam(channel, out); }
    int setProtocolSecurityParam(const ProtocolSecurityParam& item) {
        return Impl::setProtocolSecurityParam(channel, item);
    }
    int getProtocolSecurityParam(ProtocolSecurityParam& out) { return Impl::getProtocolSecurityParam(channel, out); }
    int getCMSProtocolParam(CMSProtocolParam& out) { return Impl::getCMSProtocolParam(channel, out); }
    int getIPProtoVer(int& version) { return Impl::getIPProtoVer(channel, version); }
    int setIPProtoVer(int version) { return Impl::setIPProtoVer(channel, version); }
    int getP2PParam(P2PParam& out) { return Impl::getP2PParam(channel, out); }
    int getNetworkPrivilegeAbility(NetworkPrivilegeAbility& out) {
        return Impl::getNetworkPrivilegeAbility(channel, out);
    }
    int getNetworkPrivilegeInfo(NetworkPrivilegeInfo& out) { return Impl::getNetworkPrivilegeInfo(channel, out); }
    int setNetworkPrivilegeInfo(const NetworkPrivilegeInfo& item) {
        return Impl::setNetworkPrivilegeInfo(channel, item);
    }
    int setTranspondServiceParam(const TranspondServiceParam& item) {
        return Impl::setTranspondServiceParam(channel, item);
    }

    // Storage: disks, recording, files, backup
    int getDiskAbility(DiskAbility& out) { return Impl::getDiskAbility(channel, out); }
    int setAllDiskParam(const std::vector<DiskParam>& items) { return Impl::setAllDiskParam(channel, items); }
    int setDiskParam(int disk, const DiskParam& item) { return Impl::setDiskParam(channel, disk, item); }
    int getAllDiskParam(std::vector<DiskParam>& out) { return Impl::getAllDiskParam(channel, out); }
    int getDiskParam(int disk, DiskParam& out) { return Impl::getDiskParam(channel, disk, out); }
    int getAllDiskReport(std::vector<DiskReport>& out) { return Impl::getAllDiskReport(channel, out); }
    int getDiskReport(int disk, DiskReport& out) { return Impl::getDiskReport(channel, disk, out); }
    int setDiskId(int disk) { return Impl::setDiskId(channel, disk); }
    int getFTPParam(FTPParam& out) { return Impl::getFTPParam(channel, out); }
    int setFTPParam(const FTPParam& item) { return Impl::setFTPParam(channel, item); }
    int setFTPParamWithResult(const FTPParam& item, int& result) {
        return Impl::setFTPParamWithResult(channel, item, result);
    }
    int setEtHoldTypeList(const std::vector<int>& types) { return Impl::setEtHoldTypeList(channel, types); }
    int getChannelDataBuffer(DataBuffer& out) { return Impl::getChannelDataBuffer(channel, out); }
    int sendChannelRecordInfo(const RecordInfo& item) { return Impl::sendChannelRecordInfo(channel, item); }
    int sendChannelRecordInfoAlt(const RecordInfo& item) { return Impl::sendChannelRecordInfoAlt(channel, item); }

    // Users: accounts, groups, passwords
    int setDeviceSecurityParam(const DeviceSecurityParam& item) { return Impl::setDeviceSecurityParam(channel, item); }
    int getDeviceSecurityParam(DeviceSecurityParam& out) { return Impl::getDeviceSecurityParam(channel, out); }
    int changeUserPassword(const std::string& oldPassword, const std::string& newPassword) {
        return Impl::changeUserPassword(channel, oldPassword, newPassword);
    }
    int addPrivilegeUser(const PrivilegeUser& item) { return Impl::addPrivilegeUser(channel, item); }
    int deletePrivilegeUser(const PrivilegeUser& item) { return Impl::deletePrivilegeUser(channel, item); }
    int modifyPrivilegeUser(const PrivilegeUser& item) { return Impl::modifyPrivilegeUser(channel, item); }
    int getAllPrivilegeUser(std::vector<PrivilegeUser>& out) { return Impl::getAllPrivilegeUser(channel, out); }
    int setPrivilegeUserNameAction(const std::string& userName) {
        return Impl::setPrivilegeUserNameAction(channel, userName);
    }
    int resetPrivilegeUserNameAction(const std::string& userName) {
        return Impl::resetPrivilegeUserNameAction(channel, userName);
    }
    int getPrivilegeUser(PrivilegeUser& out) { return Impl::getPrivilegeUser(channel, out); }
    int setPrivilegeUser(const PrivilegeUser& item) { return Impl::setPrivilegeUser(channel, item); }
    int updatePrivilegeUser(const PrivilegeUser& item) { return Impl::updatePrivilegeUser(channel, item); }
    int addPrivilegeGroup(const PrivilegeGroup& item) { return Impl::addPrivilegeGroup(channel, item); }
    int deletePrivilegeGroup(const PrivilegeGroup& item) { return Impl::deletePrivilegeGroup(channel, item); }
    int modifyPrivilegeGroup(const PrivilegeGroup& item) { return Impl::modifyPrivilegeGroup(channel, item); }
    int getAllPrivilegeGroup(std::vector<PrivilegeGroup>& out) { return Impl::getAllPrivilegeGroup(channel, out); }
    int getPrivilegeGroupByName(const std::string& groupName, PrivilegeGroup& out) {
        return Impl::getPrivilegeGroupByName(channel, groupName, out);
    }
    int getPrivilegeGroupByUserName(const std::string& userName, PrivilegeGroup& out) {
        return Impl::getPrivilegeGroupByUserName(channel, userName, out);
    }
    int getPrivilegeGroup(PrivilegeGroup& out) { return Impl::getPrivilegeGroup(channel, out); }
    int setPrivilegeGroup(const PrivilegeGroup& item) { return Impl::setPrivilegeGroup(channel, item); }
    int updatePrivilegeGroup(const PrivilegeGroup& item) { return Impl::updatePrivilegeGroup(channel, item); }
    int setSystemUserParam(const std::string& systemUser, const std::string& newPassword) {
        return Impl::setSystemUserParam(channel, systemUser, newPassword);
    }

    // Video: streams, regions, texts in the picture, masked areas, fisheye
    int getFisheyeAbility(FisheyeAbility& out) { return Impl::getFisheyeAbility(channel, out); }
    int getFisheyeParam(FisheyeParam& out) { return Impl::getFisheyeParam(channel, out); }
    int setFisheyeParam(const FisheyeParam& item) { return Impl::setFisheyeParam(channel, item); }
    int getAllFisheyeVideoLayoutSupport(std::vector<FisheyeVideoLayoutSupport>& out) {
        return Impl::getAllFisheyeVideoLayoutSupport(channel, out);
    }
    int getFisheyeVideoLayout(FisheyeVideoLayout& out) { return Impl::getFisheyeVideoLayout(channel, out); }

    // Peripherals: audio, serial ports, PTZ
    int getExternUARTAbility(ExternUARTAbility& out) { return Impl::getExternUARTAbility(channel, out); }
    int setAllRS485Device(const std::vector<RS485Device>& items) { return Impl::setAllRS485Device(channel, items); }
    int setRS485Device(const RS485Device& item) { return Impl::setRS485Device(channel, item); }
    int getAllRS485Device(std::vector<RS485Device>& out) { return Impl::getAllRS485Device(channel, out); }
    int getRS485Device(int comId, RS485Device& out) { return Impl::getRS485Device(channel, comId, out); }
    int setAllRS232Param(const std::vector<RS232Param>& items) { return Impl::setAllRS232Param(channel, items); }
    int setRS232Param(const RS232Param& item) { return Impl::setRS232Param(channel, item); }
    int getAllRS232Param(std::vector<RS232Param>& out) { return Impl::getAllRS232Param(channel, out); }
    int getRS232Param(int comId, RS232Param& out) { return Impl::getRS232Param(channel, comId, out); }
    int getPTZKeyboardParam(PTZKeyboardParam& out) { return Impl::getPTZKeyboardParam(channel, out); }
    int setPTZKeyboardParam(const PTZKeyboardParam& item) { return Impl::setPTZKeyboardParam(channel, item); }

    // Alarm: events, outputs, mails
    int setIOAlarmEvent(const IOAlarmEvent& item) { return Impl::setIOAlarmEvent(channel, item); }
    int setAllIOAlarmEvent(const std::vector<IOAlarmEvent>& items) { return Impl::setAllIOAlarmEvent(channel, items); }
    int getIOAlarmEvent(int source, IOAlarmEvent& out) { return Impl::getIOAlarmEvent(channel, source, out); }
    int getAllIOAlarmEvent(std::vector<IOAlarmEvent>& out) { return Impl::getAllIOAlarmEvent(channel, out); }
    int setDiskAlarmEvent(const DiskAlarmEvent& item) { return Impl::setDiskAlarmEvent(channel, item); }
    int setAllDiskAlarmEvent(const std::vector<DiskAlarmEvent>& items) {
        return Impl::setAllDiskAlarmEvent(channel, items);
    }
    int getDiskAlarmEvent(int source, DiskAlarmEvent& out) { return Impl::getDiskAlarmEvent(channel, source, out); }
    int getAllDiskAlarmEvent(std::vector<DiskAlarmEvent>& out) { return Impl::getAllDiskAlarmEvent(channel, out); }
    int setNetworkAlarmEvent(const NetworkAlarmEvent& item) { return Impl::setNetworkAlarmEvent(channel, item); }
    int setAllNetworkAlarmEvent(const std::vector<NetworkAlarmEvent>& items) {
        return Impl::setAllNetworkAlarmEvent(channel, items);
    }
    int getNetworkAlarmEvent(int source, NetworkAlarmEvent& out) {
        return Impl::getNetworkAlarmEvent(channel, source, out);
    }
    int getAllNetworkAlarmEvent(std::vector<NetworkAlarmEvent>& out) {
        return Impl::getAllNetworkAlarmEvent(channel, out);
    }
    int setPIRAlarmEvent(const PIRAlarmEvent& item) { return Impl::setPIRAlarmEvent(channel, item); }
    int setAllPIRAlarmEvent(const std::vector<PIRAlarmEvent>& items) {
        return Impl::setAllPIRAlarmEvent(channel, items);
    }
    int getPIRAlarmEvent(int source, PIRAlarmEvent& out) { return Impl::getPIRAlarmEvent(channel, source, out); }
    int getAllPIRAlarmEvent(std::vector<PIRAlarmEvent>& out) { return Impl::getAllPIRAlarmEvent(channel, out); }
    int setIOAlarmOutActionParam(const IOAlarmOutActionParam& item) {
        return Impl::setIOAlarmOutActionParam(channel, item);
    }
    int setAllIOAlarmOutActionParam(const std::vector<IOAlarmOutActionParam>& items) {
        return Impl::setAllIOAlarmOutActionParam(channel, items);
    }
    int getIOAlarmOutActionParam(int action, IOAlarmOutActionParam& out) {
        return Impl::getIOAlarmOutActionParam(channel, action, out);
    }
    int getAllIOAlarmOutActionParam(std::vector<IOAlarmOutActionParam>& out) {
        return Impl::getAllIOAlarmOutActionParam(channel, out);
    }
    int testSMTPActionParam(const SMTPActionParam& item, int& state) {
        return Impl::testSMTPActionParam(channel, item, state);
    }
    int setSMTPActionParam(const SMTPActionParam& item) { return Impl::setSMTPActionParam(channel, item); }
    int getSMTPActionParam(SMTPActionParam& out) { return Impl::getSMTPActionParam(channel, out); }
    int getAlarmServiceParam(int ipVersion, AlarmServiceParam& out) {
        return Impl::getAlarmServiceParam(channel, ipVersion, out);
    }
    int setAlarmServiceParam(const AlarmServiceParam& item) { return Impl::setAlarmServiceParam(channel, item); }
};

}  // namespace pelorus
