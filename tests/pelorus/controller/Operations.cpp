#include "tests/pelorus/controller/Operations.h"

namespace pelorus {
namespace {

#define OPERATION(name)                          \
#name, [](DeviceControllerImpl & controller, \
              std::span <Argument> arguments) { return call(controller, &DeviceControllerImpl::name, arguments); }
#define NONE(name) {OPERATION(name), "-"},
#define SAME(name) {OPERATION(name), sizeof(&SDK_DeviceController::name) ? "same" : ""},
#define ALL(name)                                                                              \
    {OPERATION(name), "all", [](SDK_DeviceController& facade, std::span<Argument> arguments) { \
         return call(facade, &SDK_DeviceController::name, arguments);                          \
     }},

// clang-format off
constexpr Operation table[] = {
    ALL(getHardwareCapability) ALL(getSoftwareCapability) ALL(getLanguageAbility) ALL(getTimeZoneAbility)
    ALL(getTimeZoneParam) ALL(getTimeZoneParamByValue) ALL(setTimeZoneParam) ALL(getDeviceSummaryInfo)
    ALL(getDeviceName) ALL(setDeviceName) ALL(getDeviceTime) ALL(setDeviceTime) ALL(setDeviceId) ALL(getDeviceId)
    ALL(getLanguageId) ALL(setLanguageId) ALL(requestDeviceWorkState) ALL(sendSystemRequest) ALL(getSystemServiceInfo)
    ALL(setSystemServiceInfo) ALL(getNetworkAbility) ALL(getQuenorDDNSAbility) ALL(getDevicePort) ALL(setDevicePort)
    ALL(getHostNetwork) ALL(getHostNetworkAlt) ALL(getAllHostNetwork) ALL(getHostNetworkByIPProtoVer)
    ALL(setHostNetwork) ALL(setAllHostNetwork) ALL(setMTUParam) ALL(getMTUParam) ALL(getDDNSParam) ALL(setDDNSParam)
    ALL(setDDNSParamWithResult) ALL(getAllDDNSProvider) ALL(getNTPParam) ALL(setNTPParam) ALL(getPPPoEParam)
    ALL(setPPPoEParam) ALL(getBonjourServiceParam) ALL(setBonjourServiceParam) ALL(getUpnpServiceParam)
    ALL(setUpnpServiceParam) ALL(getMulticastParam) ALL(setMulticastParam) ALL(setDevicePortMappingParam)
    ALL(getDevicePortMappingParam) ALL(getCMSRegisterInfoParam) ALL(setProtocolSecurityParam)
    ALL(getProtocolSecurityParam) ALL(getCMSProtocolParam) ALL(getIPProtoVer) ALL(setIPProtoVer) ALL(getP2PParam)
    ALL(getNetworkPrivilegeAbility) ALL(getNetworkPrivilegeInfo) ALL(setNetworkPrivilegeInfo)
    ALL(setTranspondServiceParam) ALL(getDiskAbility) ALL(setAllDiskParam) ALL(setDiskParam) ALL(getAllDiskParam)
    ALL(getDiskParam) ALL(getAllDiskReport) ALL(getDiskReport) ALL(setDiskId) ALL(getFTPParam) ALL(setFTPParam)
    ALL(setFTPParamWithResult) ALL(getChannelDataBuffer) ALL(sendChannelRecordInfo)
    ALL(sendChannelRecordInfoAlt) ALL(setDeviceSecurityParam) ALL(getDeviceSecurityParam) ALL(changeUserPassword)
    ALL(addPrivilegeUser) ALL(deletePrivilegeUser) ALL(modifyPrivilegeUser) ALL(getAllPrivilegeUser)
    ALL(setPrivilegeUserNameAction) ALL(resetPrivilegeUserNameAction) ALL(getPrivilegeUser) ALL(setPrivilegeUser)
    ALL(updatePrivilegeUser) ALL(addPrivilegeGroup) ALL(deletePrivilegeGroup) ALL(modifyPrivilegeGroup)
    ALL(getAllPrivilegeGroup) ALL(getPrivilegeGroupByName) ALL(getPrivilegeGroupByUserName) ALL(getPrivilegeGroup)
    ALL(setPrivilegeGroup) ALL(updatePrivilegeGroup) ALL(setSystemUserParam) ALL(getFisheyeAbility) ALL(getFisheyeParam)
    ALL(setFisheyeParam) ALL(getAllFisheyeVideoLayoutSupport) ALL(getFisheyeVideoLayout) ALL(getExternUARTAbility)
    ALL(setAllRS485Device) ALL(setRS485Device) ALL(getAllRS485Device) ALL(getRS485Device) ALL(setAllRS232Param)
    ALL(setRS232Param) ALL(getAllRS232Param) ALL(getRS232Param) ALL(getPTZKeyboardParam) ALL(setPTZKeyboardParam)
    ALL(setIOAlarmEvent) ALL(setAllIOAlarmEvent) ALL(getIOAlarmEvent) ALL(getAllIOAlarmEvent) ALL(setDiskAlarmEvent)
    ALL(setAllDiskAlarmEvent) ALL(getDiskAlarmEvent) ALL(getAllDiskAlarmEvent) ALL(setNetworkAlarmEvent)
    ALL(setAllNetworkAlarmEvent) ALL(getNetworkAlarmEvent) ALL(getAllNetworkAlarmEvent) ALL(setPIRAlarmEvent)
    ALL(setAllPIRAlarmEvent) ALL(getPIRAlarmEvent) ALL(getAllPIRAlarmEvent) ALL(setIOAlarmOutActionParam)
    ALL(setAllIOAlarmOutActionParam) ALL(getIOAlarmOutActionParam) ALL(getAllIOAlarmOutActionParam)
    ALL(testSMTPActionParam) ALL(setSMTPActionParam) ALL(getSMTPActionParam) ALL(getAlarmServiceParam)
    ALL(setAlarmServiceParam)

    SAME(getAllUpdateSoftwareDeviceInfo) SAME(setUpdateSoftware) SAME(getUpdateSoftwareStatus)
    SAME(setCMSRegisterInfoParam) SAME(setInetAddr) SAME(setAlternateInetAddr) SAME(setAllRecordPolicy)
    SAME(setRecordPolicy) SAME(getAllRecordPolicy) SAME(getRecordPolicy) SAME(getDataBuffer) SAME(operateEtFileName)
    SAME(getDirAllFileAttribute) SAME(sendRecordInfo) SAME(setRecordInfoFlagOn) SAME(setRecordInfoFlagOff)
    SAME(getUserPasswordLevel) SAME(setCameraName) SAME(getCameraName) SAME(getAllCameraDevice)
    SAME(setAllCameraDevice) SAME(setMessageControlUIOperate) SAME(setAllAVStreamParam) SAME(setChannelAVStreamParam)
    SAME(setAVStreamParam) SAME(getAllAVStreamParam) SAME(getChannelAVStreamParam) SAME(getAVStreamParam)
    SAME(addBlindAreaParam) SAME(deleteBlindAreaParam) SAME(clearBlindAreaParam) SAME(modifyBlindAreaParam)
    SAME(modifyChannelBlindAreaParam) SAME(getChannelBlindAreaParam) SAME(getAllBlindAreaParam)
    SAME(operateBlindAreaParam) SAME(setChannelBlindAreaParam) SAME(setAllBlindAreaParam)
    SAME(getAllCameraSVCStreamParam) SAME(setAllCameraSVCStreamParam) SAME(setAllSVCStreamParam)
    SAME(getAllSVCStreamParam) SAME(setSVCStreamParam) SAME(getSVCStreamParam) SAME(setOSDUserParam)
    SAME(getOSDUserParam) SAME(setAllOSDUserParam) SAME(getAllOSDUserParam) SAME(getPTZParamEx) SAME(setPTZParamEx)
    SAME(getPTZTimer) SAME(getAllPTZTimer) SAME(setPTZTimer) SAME(setAllPTZTimer) SAME(setMotionDetectEvent)
    SAME(setAllMotionDetectEvent) SAME(getMotionDetectEvent) SAME(getAllMotionDetectEvent) SAME(setManualAlarmParam)
    SAME(setAlarmOutState)

    NONE(getSensorAbility) NONE(getDeviceSummaryInfoAlt) NONE(getNVRDeviceAbility) NONE(triggerDeviceCommand)
    NONE(setDetectServiceMode1Start) NONE(setDetectServiceMode1Stop) NONE(setDetectServiceMode2Start)
    NONE(setDetectServiceMode2Stop) NONE(setDeviceDetectSearchParam) NONE(getDeviceDetectSearchParam)
    NONE(setAllDeviceType) NONE(getAllDeviceType) NONE(setBoolSwitch) NONE(getBoolSwitch) NONE(triggerBoolSwitchCommand)
    NONE(setNVRTimeRebootParam) NONE(getNVRTimeRebootParam) NONE(getI3GAbilityParam) NONE(getWifiAbilityParam)
    NONE(getWifiParam) NONE(setWifiParam) NONE(getQuenorDDNSAbilityWithChannelId) NONE(getQuenorDDNSParam)
    NONE(setQuenorDDNSParam) NONE(getI3GPolicyParam) NONE(setI3GPolicyParam) NONE(getI3GStateParam)
    NONE(getAllWifiHotspotParam) NONE(getWifiNetworkParam) NONE(getWifiStateParam) NONE(getAllNetworkCardStatus)
    NONE(getAllRaidInfo) NONE(getRaidInfo) NONE(setAllRaidInfo) NONE(setRaidInfo) NONE(setRecordActionParam)
    NONE(getRecordActionParam) NONE(getAllRecordState) NONE(getRecordState) NONE(setBackupSettingParameter)
    NONE(getBackupSettingParameter) NONE(createBackupTask) NONE(controlBackupTask) NONE(startBackupTask)
    NONE(startAllBackupTask) NONE(stopBackupTask) NONE(stopAllBackupTask) NONE(continueBackupTask)
    NONE(getAllBackupTask) NONE(getAllBackupTaskByQueryType1) NONE(getAllBackupTaskByQueryType2) NONE(getBackupTask)
    NONE(queryBackupTaskValue) NONE(queryBackupTaskExtraValue) NONE(getAllBackupDeviceInfo)
    NONE(getAllPartitionInfo) NONE(sendDiskCommand) NONE(sendDiskCommandAlt) NONE(queryRecordInfoValue)
    NONE(getUserParam) NONE(setUserParam) NONE(getAllLiveVideoLayout) NONE(setAllLiveVideoLayout)
    NONE(setAllLiveVideoLayoutByName) NONE(getAllLiveVideoLayoutByName) NONE(getChannelInfo) NONE(getAllChannelInfo)
    NONE(getAllChannelInfoWithoutChannelId) NONE(setChannelAccessParam) NONE(setAllChannelAccessParam)
    NONE(updateChannelAccessParam) NONE(updateAllChannelAccessParam) NONE(getChannelAccessParam)
    NONE(getAllChannelAccessParam) NONE(setChannelAccessId) NONE(setMonitorParam)
    NONE(getMonitorParam) NONE(getAllMonitorParam) NONE(setLastPlayLayout) NONE(getLastPlayLayout) NONE(setChannelFlag)
    NONE(getAllChannelStreamParam) NONE(setHeterlogousOutputParam) NONE(getHeterlogousOutputParam)
    NONE(queryHeterlogousOutputValue) NONE(setOperateLayoutVDRect) NONE(setLiveVideoPlayerParam) NONE(getLiveVideoRate)
    NONE(setRecordChannelPlayback) NONE(setRecordPlaybackParam) NONE(getVideoAbility) NONE(getOSDAbility)
    NONE(getAllVideoSystem) NONE(getVideoSystemParam) NONE(setVideoSystemParam) NONE(getBlindAbility)
    NONE(setAllAVStreamMulticastAddr) NONE(setAVStreamMulticastAddr) NONE(getAllAVStreamMulticastAddr)
    NONE(getAVStreamMulticastAddr) NONE(getEtVideoOutSwitchFlag) NONE(setEtVideoOutSwitchFlag)
    NONE(getAllCameraROIInfoParam) NONE(getAllROIInfoParam) NONE(setAllROIInfoParam) NONE(getStreamROIInfoParam)
    NONE(setStreamROIInfoParam) NONE(getAudioExAbility) NONE(getPTZAbilityParam) NONE(setAllToneArmParam)
    NONE(setToneArmParam) NONE(getAllToneArmParam) NONE(getToneArmParam) NONE(setAllLoudhailerParam)
    NONE(setLoudhailerParam) NONE(getAllLoudhailerParam) NONE(getLoudhailerParam) NONE(getAudioProcessAbility)
    NONE(getAudioProcessInfo) NONE(setAudioProcessInfo) NONE(getIntelligenceLibInfo) NONE(getPerimeterAbility)
    NONE(setPerimeterParam) NONE(getPerimeterParam) NONE(getTripWireAbility) NONE(setTripWireParam)
    NONE(getTripWireParam) NONE(getMultiTripWireAbility) NONE(setMultiTripWireParam) NONE(getMultiTripWireParam)
    NONE(getLoiterAbility) NONE(setLoiterParam) NONE(getLoiterParam) NONE(getMultiLoiterAbility)
    NONE(setMultiLoiterParam) NONE(getMultiLoiterParam) NONE(getObjLeftAbility) NONE(setObjLeftParam)
    NONE(getObjLeftParam) NONE(getObjMovedAbility) NONE(setObjMovedParam) NONE(getObjMovedParam)
    NONE(getAbnormalSpeedAbility) NONE(setAbnormalSpeedParam) NONE(getAbnormalSpeedParam) NONE(getConverseAbility)
    NONE(setConverseParam) NONE(getConverseParam) NONE(getNoParkingAbility) NONE(setNoParkingParam)
    NONE(getNoParkingParam) NONE(getAdvancedAbility) NONE(setAdvancedParam) NONE(getAdvancedParam)
    NONE(getSignalBadAbility) NONE(setSignalBadParam) NONE(getSignalBadParam) NONE(getCameraTamperAbility)
    NONE(setCameraTamperParam) NONE(getCameraTamperParam) NONE(getHCNTAbility) NONE(setHCNTParam) NONE(getHCNTParam)
    NONE(queryHCNTResult) NONE(getMotionDetectionAbility) NONE(getAllCameraInfoByAlarmQuery)
    NONE(getVideoLostAlarmEvent) NONE(setVideoLostAlarmEvent) NONE(getNVRIntelligenceAlarmEvent)
    NONE(setNVRIntelligenceAlarmEvent) NONE(getSystemAlarmParam) NONE(setSystemAlarmParam)
};
// clang-format on

}  // namespace

std::span<const Operation> operations() { return table; }

}  // namespace pelorus
