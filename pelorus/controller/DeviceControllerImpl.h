#pragma once

#include <string>
#include <vector>

#include "base/Results.h"
#include "pelorus/controller/BaseController.h"
#include "pelorus/controller/Exchange.h"
#include "pelorus/controller/FieldProtection.h"
#include "pelorus/messages/MessageNames.h"

namespace pelorus {

/// Everything that a device can be asked, each in one exchange over the attached session. The result is 0, a code of
/// the device, or one of ours: -4 without a session, -501 when the answer lacks what was asked for, -513 when the
/// device has no such item. What an operation fills changes only on success. A channel, stream, disk, port or monitor
/// of -1 stands for all of them, or for the device itself where a channel may be left out.
///
/// Names and passwords travel enciphered where devices expect it: -663 when they can't be (nothing is sent then), -664
/// when those in an answer can't be read. Operations marked "in the clear" send them as they are.
class DeviceControllerImpl : public BaseController {
public:
    // Device: identity, clock, language, services, software, plain commands
    int getHardwareCapability(HardwareCapability& out, int channel = -1);
    int getSoftwareCapability(SoftwareCapability& out, int channel = -1);
    int getLanguageAbility(LanguageAbility& out, int channel = -1);
    int getSensorAbility(int channel, SensorAbility& out);
    int getTimeZoneAbility(int language, TimeZoneAbility& out, int channel = -1);
    int getTimeZoneParam(TimeZoneParam& out, int channel = -1);
    int getTimeZoneParamByValue(int value, TimeZoneParam& out, int channel = -1);
    int setTimeZoneParam(const TimeZoneParam& item, int channel = -1);
    int getDeviceSummaryInfo(DeviceSummaryInfo& out, int channel = -1);
    int getDeviceSummaryInfoAlt(DeviceSummaryInfo& out);
    int getDeviceName(std::string& name, int channel = -1);
    int setDeviceName(const std::string& name, int channel = -1);
    int getDeviceTime(DeviceTime& out, int channel = -1);
    int setDeviceTime(const DeviceTime& item, int channel = -1);
    int setDeviceId(const std::string& id, int channel = -1);
    int getDeviceId(std::string& id, int channel = -1);
    int getLanguageId(int& language, int channel = -1);
    int setLanguageId(int language, int channel = -1);
    int requestDeviceWorkState(int channel = -1);
    int sendSystemRequest(const std::string& requestText, int channel = -1);
    int getSystemServiceInfo(SystemServiceInfo& out, int channel = -1);
    int setSystemServiceInfo(const SystemServiceInfo& item, int channel = -1);
    int getNVRDeviceAbility(NVRDeviceAbility& out);
    int triggerDeviceCommand();
    int setDetectServiceMode1Start();
    int setDetectServiceMode1Stop();
    int setDetectServiceMode2Start();
    int setDetectServiceMode2Stop();
    int setDeviceDetectSearchParam(const DeviceDetectSearchParam& item);
    int getDeviceDetectSearchParam(DeviceDetectSearchParam& out);
    int setAllDeviceType(const std::vector<DeviceType>& items);
    int getAllDeviceType(std::vector<DeviceType>& out);
    int setBoolSwitch(bool on);
    int getBoolSwitch(bool& on);
    int triggerBoolSwitchCommand();
    int setNVRTimeRebootParam(const NVRTimeRebootParam& item);
    int getNVRTimeRebootParam(NVRTimeRebootParam& out);
    int getAllUpdateSoftwareDeviceInfo(std::vector<UpdateSoftwareDeviceInfo>& out);
    int setUpdateSoftware(const UpdateSoftware& item);
    int getUpdateSoftwareStatus(UpdateSoftware& out);
    int executeRawCommand(int value, int command, void* buffer, int capacity, int& length);
    int readRawCommand(int value, int command, void* buffer, int capacity, int& length);
    int sendRawCommand(int value, int command, const void* body, int length);

    // Network: addresses, services, wireless, platforms
    int getNetworkAbility(NetworkAbility& out, int channel = -1);
    int getI3GAbilityParam(int channel, I3GAbilityParam& out);
    int getWifiAbilityParam(int channel, WifiAbilityParam& out);
    int getWifiParam(int channel, WifiParam& out);         // -5 without one
    int setWifiParam(int channel, const WifiParam& item);  // -664 in place of -663
    int getQuenorDDNSAbility(QuenorDDNSAbility& out, int channel = -1);
    int getQuenorDDNSAbilityWithChannelId(QuenorDDNSAbility& out);
    int getQuenorDDNSParam(QuenorDDNSParam& out);
    int setQuenorDDNSParam(const QuenorDDNSParam& item);  // in the clear
    int getDevicePort(DevicePort& out, int channel = -1);
    int setDevicePort(const DevicePort& item, int channel = -1);
    int getHostNetwork(int netId, int ipVersion, HostNetwork& out, int channel = -1);     // -14 without one
    int getHostNetworkAlt(int netId, int ipVersion, HostNetwork& out, int channel = -1);  // -14 without one
    int getAllHostNetwork(std::vector<HostNetwork>& out, int channel = -1);
    int getHostNetworkByIPProtoVer(int ipVersion, HostNetwork& out, int channel = -1);  // without one 0, and no change
    int setHostNetwork(const HostNetwork& item, int channel = -1);
    int setAllHostNetwork(const std::vector<HostNetwork>& items, int channel = -1);
    int setMTUParam(const MTUParam& item, int channel = -1);
    int getMTUParam(MTUParam& out, int channel = -1);
    int getI3GPolicyParam(int channel, I3GPolicyParam& out);
    int setI3GPolicyParam(int channel, const I3GPolicyParam& item);
    int getI3GStateParam(int channel, I3GStateParam& out);
    int getAllWifiHotspotParam(int channel, std::vector<WifiHotspotParam>& out);
    int getWifiNetworkParam(int channel, WifiNetworkParam& out);
    int getWifiStateParam(int channel, WifiStateParam& out);
    int getDDNSParam(DDNSParam& out, int channel = -1);
    int setDDNSParam(const DDNSParam& item, int channel = -1);
    int setDDNSParamWithResult(const DDNSParam& item, int& result, int channel = -1);  // in the clear
    int getAllDDNSProvider(std::vector<DDNSProvider>& out, int channel = -1);
    int getNTPParam(NTPParam& out, int channel = -1);
    int setNTPParam(const NTPParam& item, int channel = -1);
    int getPPPoEParam(PPPoEParam& out, int channel = -1);
    int setPPPoEParam(const PPPoEParam& item, int channel = -1);
    int getBonjourServiceParam(BonjourServiceParam& out, int channel = -1);
    int setBonjourServiceParam(const BonjourServiceParam& item, int channel = -1);
    int getUpnpServiceParam(UpnpServiceParam& out, int channel = -1);
    int setUpnpServiceParam(const UpnpServiceParam& item, int channel = -1);
    int getMulticastParam(int ipVersion, MulticastParam& out, int channel = -1);
    int setMulticastParam(int ipVersion, const MulticastParam& item, int channel = -1);
    int setDevicePortMappingParam(const DevicePortMappingParam& item, int channel = -1);
    int getDevicePortMappingParam(DevicePortMappingParam& out, int channel = -1);
    int setCMSRegisterInfoParam(const CMSRegisterInfoParam& item);
    int getCMSRegisterInfoParam(CMSRegisterInfoParam& out, int channel = -1);
    int setProtocolSecurityParam(const ProtocolSecurityParam& item, int channel = -1);
    int getProtocolSecurityParam(ProtocolSecurityParam& out, int channel = -1);
    int getCMSProtocolParam(CMSProtocolParam& out, int channel = -1);
    int getIPProtoVer(int& version, int channel = -1);
    int setIPProtoVer(int version, int channel = -1);
    int getAllNetworkCardStatus(std::vector<NetworkCardStatus>& out);  // emptied also by a failure
    int setInetAddr(const InetAddr& item);
    int setAlternateInetAddr(const InetAddr& item);
    int getP2PParam(P2PParam& out, int channel = -1);
    int getNetworkPrivilegeAbility(NetworkPrivilegeAbility& out, int channel = -1);
    int getNetworkPrivilegeInfo(NetworkPrivilegeInfo& out, int channel = -1);
    int setNetworkPrivilegeInfo(const NetworkPrivilegeInfo& item, int channel = -1);
    int setTranspondServiceParam(const TranspondServiceParam& item, int channel = -1);

    // Storage: disks, recording, files, backup
    int getDiskAbility(DiskAbility& out, int channel = -1);
    int setAllDiskParam(const std::vector<DiskParam>& items, int channel = -1);
    int setDiskParam(int disk, const DiskParam& item, int channel = -1);
    int getAllDiskParam(std::vector<DiskParam>& out, int channel = -1);
    int getDiskParam(int disk, DiskParam& out, int channel = -1);
    int getAllDiskReport(std::vector<DiskReport>& out, int channel = -1);
    int getDiskReport(int disk, DiskReport& out, int channel = -1);
    int setDiskId(int disk, int channel = -1);
    int getAllRaidInfo(std::vector<RaidInfo>& out);
    int getRaidInfo(int disk, RaidInfo& out);
    int setAllRaidInfo(const std::vector<RaidInfo>& items);
    int setRaidInfo(int disk, const RaidInfo& item);
    int setAllRecordPolicy(const std::vector<RecordPolicy>& items);
    int setRecordPolicy(int channel, const RecordPolicy& item);
    int getAllRecordPolicy(std::vector<RecordPolicy>& out, int mode);
    int getRecordPolicy(int channel, RecordPolicy& out, int mode);  // -14 without one
    int getDataBuffer(int channel, int value, int timeout, DataBuffer& out);
    int getFTPParam(FTPParam& out, int channel = -1);
    int setFTPParam(const FTPParam& item, int channel = -1);
    int setFTPParamWithResult(const FTPParam& item, int& result, int channel = -1);
    int setEtHoldTypeList(const std::vector<int>& types, int channel = -1);
    int setRecordActionParam(int channel, const RecordActionParam& item);
    int getRecordActionParam(int channel, RecordActionParam& out);
    int operateEtFileName(const EtFileName& item);
    int getAllRecordState(std::vector<RecordState>& out);
    int getRecordState(int channel, RecordState& out);
    int getChannelDataBuffer(DataBuffer& out, int channel = -1);
    int setBackupSettingParameter(const BackupSettingParameter& item);
    int getBackupSettingParameter(BackupSettingParameter& out);
    int createBackupTask(const BackupTask& item, int& taskId);  // in the clear
    int controlBackupTask(int taskId, bool on);
    int startBackupTask(int taskId);
    int startAllBackupTask();
    int stopBackupTask(int taskId);
    int stopAllBackupTask();
    int continueBackupTask(int taskId);
    int getAllBackupTask(std::vector<BackupTask>& out);              // emptied also by a failure
    int getAllBackupTaskByQueryType1(std::vector<BackupTask>& out);  // emptied also by a failure
    int getAllBackupTaskByQueryType2(std::vector<BackupTask>& out);  // emptied also by a failure
    int getBackupTask(int taskId, BackupTask& out);                  // -311 without one
    int queryBackupTaskValue(int taskId, int& value);
    int queryBackupTaskExtraValue(int taskId, int& value);
    int getAllBackupDeviceInfo(std::vector<BackupDeviceInfo>& out);
    int getDirAllFileName(const std::string& device, const std::string& path,
                          std::vector<std::string>& names);  // appended
    int getDirAllFileAttribute(const std::string& device, const std::string& path, std::vector<FileAttribute>& out);
    int getAllPartitionInfo(int value, std::vector<PartitionInfo>& out);  // always -501: no answer can carry them
    int sendDiskCommand(int disk);
    int sendDiskCommandAlt(int disk);
    int sendChannelRecordInfo(const RecordInfo& item, int channel = -1);
    int sendChannelRecordInfoAlt(const RecordInfo& item, int channel = -1);
    int sendRecordInfo(const RecordInfo& item);
    int queryRecordInfoValue(const RecordInfo& item, int& value);
    int setRecordInfoFlagOn(const RecordInfo& item);
    int setRecordInfoFlagOff(const RecordInfo& item);

    // Users: accounts, groups, passwords
    int setDeviceSecurityParam(const DeviceSecurityParam& item, int channel = -1);
    int getDeviceSecurityParam(DeviceSecurityParam& out, int channel = -1);
    int checkUserLogin(const User& user);
    int getUserPasswordLevel(const PrivilegeUser& item, UserPasswordLevel& out);
    int changeUserPassword(const std::string& oldPassword, const std::string& newPassword, int channel = -1);
    int addPrivilegeUser(const PrivilegeUser& item, int channel = -1);
    int deletePrivilegeUser(const PrivilegeUser& item, int channel = -1);
    int modifyPrivilegeUser(const PrivilegeUser& item, int channel = -1);
    int getAllPrivilegeUser(std::vector<PrivilegeUser>& out, int channel = -1);
    int setPrivilegeUserNameAction(const std::string& userName, int channel = -1);
    int resetPrivilegeUserNameAction(const std::string& userName, int channel = -1);
    int getPrivilegeUser(PrivilegeUser& out, int channel = -1);
    int setPrivilegeUser(const PrivilegeUser& item, int channel = -1);     // in the clear
    int updatePrivilegeUser(const PrivilegeUser& item, int channel = -1);  // in the clear
    int addPrivilegeGroup(const PrivilegeGroup& item, int channel = -1);
    int deletePrivilegeGroup(const PrivilegeGroup& item, int channel = -1);
    int modifyPrivilegeGroup(const PrivilegeGroup& item, int channel = -1);
    int getAllPrivilegeGroup(std::vector<PrivilegeGroup>& out, int channel = -1);
    int getPrivilegeGroupByName(const std::string& groupName, PrivilegeGroup& out, int channel = -1);
    int getPrivilegeGroupByUserName(const std::string& userName, PrivilegeGroup& out, int channel = -1);
    int getPrivilegeGroup(PrivilegeGroup& out, int channel = -1);
    int setPrivilegeGroup(const PrivilegeGroup& item, int channel = -1);
    int updatePrivilegeGroup(const PrivilegeGroup& item, int channel = -1);
    int setSystemUserParam(const std::string& systemUser, const std::string& newPassword,
                           int channel = -1);  // in the clear
    int getUserParam(UserParam& out);
    int setUserParam(const UserParam& item);  // in the clear

    // Channel: channels, cameras, screen layouts, playback
    int getAllLiveVideoLayout(std::vector<LiveVideoLayout>& out);
    int setAllLiveVideoLayout(const std::vector<LiveVideoLayout>& items);
    int setAllLiveVideoLayoutByName(const std::string& name, const std::vector<LiveVideoLayout>& items);
    int getAllLiveVideoLayoutByName(const std::string& name, std::vector<LiveVideoLayout>& out);
    int getChannelInfo(int channel, ChannelInfo& out);  // -16 without one
    int getAllChannelInfo(std::vector<ChannelInfo>& out);
    int getAllChannelInfoWithoutChannelId(std::vector<ChannelInfo>& out);
    int setChannelAccessParam(int channel, const ChannelAccessParam& item);
    int setAllChannelAccessParam(const std::vector<ChannelAccessParam>& items);
    int updateChannelAccessParam(int channel, const ChannelAccessParam& item);
    int updateAllChannelAccessParam(const std::vector<ChannelAccessParam>& items);
    int getChannelAccessParam(int channel, ChannelAccessParam& out);
    int getAllChannelAccessParam(std::vector<ChannelAccessParam>& out);
    int setChannelAccessId(int channel);
    int setAllChannelAccessId(const std::vector<int>& channels);
    int setCameraName(int channel, const std::string& name);
    int getCameraName(int channel, std::string& name);  // without one 0, and no change
    int getAllCameraDevice(std::vector<CameraDevice>& out);
    int setAllCameraDevice(const std::vector<CameraDevice>& items);
    int setMonitorParam(const MonitorParam& item);
    int getMonitorParam(int monitor, MonitorParam& out);
    int getAllMonitorParam(std::vector<MonitorParam>& out);
    int setLastPlayLayout(const LastPlayLayout& item);
    int getLastPlayLayout(LastPlayLayout& out);
    int setChannelFlag(int channel, bool on);
    int getAllChannelStreamParam(std::vector<ChannelStreamParam>& out);
    int setHeterlogousOutputParam(const HeterlogousOutputParam& item);
    int getHeterlogousOutputParam(HeterlogousOutputParam& out);
    int queryHeterlogousOutputValue(int& value);
    int setMessageControlUIOperate(const MessageControlUIOperate& item);
    int setOperateLayoutVDRect(int value, const std::vector<OperateLayoutVDRect>& items);
    int setLiveVideoPlayerParam(const LiveVideoPlayerParam& item);
    int getLiveVideoRate(int value, std::vector<LiveVideoRate>& out);
    int setRecordChannelPlayback(int value, const RecordChannelPlayback& item);
    int setRecordPlaybackParam(const RecordPlaybackParam& item);

    // Video: streams, regions, texts in the picture, masked areas, fisheye
    int getVideoAbility(int channel, VideoAbility& out);
    int getOSDAbility(int channel, OSDAbility& out);
    int getAllVideoSystem(int channel, std::vector<VideoSystem>& out);
    int getVideoSystemParam(int channel, VideoSystemParam& out);
    int setVideoSystemParam(int channel, const VideoSystemParam& item);
    int getBlindAbility(int channel, BlindAbility& out);
    int setAllAVStreamParam(const std::vector<AVStreamParam>& items);
    int setChannelAVStreamParam(int channel, const std::vector<AVStreamParam>& items);
    int setAVStreamParam(int channel, int stream, const AVStreamParam& item);
    int getAllAVStreamParam(std::vector<AVStreamParam>& out);
    int getChannelAVStreamParam(int channel, std::vector<AVStreamParam>& out);
    int getAVStreamParam(int channel, int stream, AVStreamParam& out);
    int setAllAVStreamMulticastAddr(const std::vector<AVStreamMulticastAddr>& items);
    int setAVStreamMulticastAddr(int channel, const AVStreamMulticastAddr& item);
    int getAllAVStreamMulticastAddr(std::vector<AVStreamMulticastAddr>& out);
    int getAVStreamMulticastAddr(int channel, AVStreamMulticastAddr& out);
    int getEtVideoOutSwitchFlag(int channel, EtVideoOutSwitchFlag& out);
    int setEtVideoOutSwitchFlag(int channel, const EtVideoOutSwitchFlag& item);
    int addBlindAreaParam(int channel, const BlindAreaParam& item);
    int deleteBlindAreaParam(int channel, int areaId);
    int clearBlindAreaParam(int channel);
    int modifyBlindAreaParam(int channel, const BlindAreaParam& item);
    int modifyChannelBlindAreaParam(int channel, const std::vector<BlindAreaParam>& items);
    int getChannelBlindAreaParam(int channel, std::vector<BlindAreaParam>& out);
    int getAllBlindAreaParam(std::vector<BlindAreaParam>& out);
    int getBlindAreaParam(int channel, int areaId, BlindAreaParam& out);
    int operateBlindAreaParam(int channel, int areaId);
    int setChannelBlindAreaParam(int channel, const std::vector<BlindAreaParam>& items);
    int setAllBlindAreaParam(const std::vector<BlindAreaParam>& items);
    int getAllCameraSVCStreamParam(std::vector<CameraSVCStreamParam>& out);
    int setAllCameraSVCStreamParam(const std::vector<CameraSVCStreamParam>& items);
    int setAllSVCStreamParam(int channel, const std::vector<SVCStreamParam>& items);
    int getAllSVCStreamParam(int channel, std::vector<SVCStreamParam>& out);
    int setSVCStreamParam(int channel, int stream, const SVCStreamParam& item);
    int getSVCStreamParam(int channel, int stream, SVCStreamParam& out);
    int getAllCameraROIInfoParam(std::vector<CameraROIInfoParam>& out);
    int getAllROIInfoParam(int channel, std::vector<ROIInfoParam>& out);
    int setAllROIInfoParam(int channel, const std::vector<ROIInfoParam>& items);
    int getStreamROIInfoParam(int channel, int stream, std::vector<ROIInfoParam>& out);
    int setStreamROIInfoParam(int channel, int stream, const std::vector<ROIInfoParam>& items);
    int setOSDUserParam(int channel, const OSDUserParam& item);
    int getOSDUserParam(int channel, OSDUserParam& out);
    int setAllOSDUserParam(const std::vector<OSDUserParam>& items);
    int getAllOSDUserParam(std::vector<OSDUserParam>& out);
    int getFisheyeAbility(FisheyeAbility& out, int channel = -1);
    int getFisheyeParam(FisheyeParam& out, int channel = -1);
    int setFisheyeParam(const FisheyeParam& item, int channel = -1);
    int getAllFisheyeVideoLayoutSupport(std::vector<FisheyeVideoLayoutSupport>& out, int channel = -1);
    int getFisheyeVideoLayout(FisheyeVideoLayout& out, int channel = -1);

    // Peripherals: audio, serial ports, PTZ
    int getAudioExAbility(int channel, AudioExAbility& out);
    int getPTZAbilityParam(int channel, PTZAbilityParam& out);
    int getExternUARTAbility(ExternUARTAbility& out, int channel = -1);
    int setAllToneArmParam(const std::vector<ToneArmParam>& items);
    int setToneArmParam(int channel, const ToneArmParam& item);
    int getAllToneArmParam(std::vector<ToneArmParam>& out);
    int getToneArmParam(int channel, ToneArmParam& out);
    int setAllLoudhailerParam(const std::vector<LoudhailerParam>& items);
    int setLoudhailerParam(int channel, const LoudhailerParam& item);
    int getAllLoudhailerParam(std::vector<LoudhailerParam>& out);
    int getLoudhailerParam(int channel, LoudhailerParam& out);
    int getAudioProcessAbility(int channel, AudioProcessAbility& out);
    int getAudioProcessInfo(int channel, AudioProcessInfo& out);
    int setAudioProcessInfo(int channel, const AudioProcessInfo& item);
    int setAllRS485Device(const std::vector<RS485Device>& items, int channel = -1);
    int setRS485Device(const RS485Device& item, int channel = -1);
    int getAllRS485Device(std::vector<RS485Device>& out, int channel = -1);
    int getRS485Device(int comId, RS485Device& out, int channel = -1);
    int setAllRS232Param(const std::vector<RS232Param>& items, int channel = -1);
    int setRS232Param(const RS232Param& item, int channel = -1);
    int getAllRS232Param(std::vector<RS232Param>& out, int channel = -1);
    int getRS232Param(int comId, RS232Param& out, int channel = -1);
    int getPTZParamEx(int channel, PTZParamEx& out);
    int setPTZParamEx(int channel, const PTZParamEx& item);
    int getPTZKeyboardParam(PTZKeyboardParam& out, int channel = -1);
    int setPTZKeyboardParam(const PTZKeyboardParam& item, int channel = -1);
    int getPTZTimer(int channel, PTZTimer& out);
    int getAllPTZTimer(std::vector<PTZTimer>& out);
    int setPTZTimer(int channel, const PTZTimer& item);
    int setAllPTZTimer(const std::vector<PTZTimer>& items);

    // Analysis: rules and abilities, head counting
    int getIntelligenceLibInfo(int channel, IntelligenceLibInfo& out);
    int getPerimeterAbility(int channel, PerimeterAbility& out);
    int setPerimeterParam(int channel, const PerimeterParam& item);
    int getPerimeterParam(int channel, PerimeterParam& out);
    int getTripWireAbility(int channel, TripWireAbility& out);
    int setTripWireParam(int channel, const TripWireParam& item);
    int getTripWireParam(int channel, TripWireParam& out);
    int getMultiTripWireAbility(int channel, MultiTripWireAbility& out);
    int setMultiTripWireParam(int channel, const MultiTripWireParam& item);
    int getMultiTripWireParam(int channel, MultiTripWireParam& out);
    int getLoiterAbility(int channel, LoiterAbility& out);
    int setLoiterParam(int channel, const LoiterParam& item);
    int getLoiterParam(int channel, LoiterParam& out);
    int getMultiLoiterAbility(int channel, MultiLoiterAbility& out);
    int setMultiLoiterParam(int channel, const MultiLoiterParam& item);
    int getMultiLoiterParam(int channel, MultiLoiterParam& out);
    int getObjLeftAbility(int channel, ObjLeftAbility& out);
    int setObjLeftParam(int channel, const ObjLeftParam& item);
    int getObjLeftParam(int channel, ObjLeftParam& out);
    int getObjMovedAbility(int channel, ObjMovedAbility& out);
    int setObjMovedParam(int channel, const ObjMovedParam& item);
    int getObjMovedParam(int channel, ObjMovedParam& out);
    int getAbnormalSpeedAbility(int channel, AbnormalSpeedAbility& out);
    int setAbnormalSpeedParam(int channel, const AbnormalSpeedParam& item);
    int getAbnormalSpeedParam(int channel, AbnormalSpeedParam& out);
    int getConverseAbility(int channel, ConverseAbility& out);
    int setConverseParam(int channel, const ConverseParam& item);
    int getConverseParam(int channel, ConverseParam& out);
    int getNoParkingAbility(int channel, NoParkingAbility& out);
    int setNoParkingParam(int channel, const NoParkingParam& item);
    int getNoParkingParam(int channel, NoParkingParam& out);
    int getAdvancedAbility(int channel, AdvancedAbility& out);
    int setAdvancedParam(int channel, const AdvancedParam& item);
    int getAdvancedParam(int channel, AdvancedParam& out);
    int getSignalBadAbility(int channel, SignalBadAbility& out);
    int setSignalBadParam(int channel, const SignalBadParam& item);
    int getSignalBadParam(int channel, SignalBadParam& out);
    int getCameraTamperAbility(int channel, CameraTamperAbility& out);
    int setCameraTamperParam(int channel, const CameraTamperParam& item);
    int getCameraTamperParam(int channel, CameraTamperParam& out);
    int getHCNTAbility(int channel, HCNTAbility& out);
    int setHCNTParam(int channel, const HCNTParam& item);
    int getHCNTParam(int channel, HCNTParam& out);
    int queryHCNTResult(int channel, const HCNTQueryCondition& item, HCNTQueryResult& out);

    // Alarm: events, outputs, mails
    int getMotionDetectionAbility(int channel, MotionDetectionAbility& out);
    int setIOAlarmEvent(const IOAlarmEvent& item, int channel = -1);
    int setAllIOAlarmEvent(const std::vector<IOAlarmEvent>& items, int channel = -1);
    int getIOAlarmEvent(int source, IOAlarmEvent& out, int channel = -1);
    int getAllIOAlarmEvent(std::vector<IOAlarmEvent>& out, int channel = -1);
    int setDiskAlarmEvent(const DiskAlarmEvent& item, int channel = -1);
    int setAllDiskAlarmEvent(const std::vector<DiskAlarmEvent>& items, int channel = -1);
    int getDiskAlarmEvent(int source, DiskAlarmEvent& out, int channel = -1);
    int getAllDiskAlarmEvent(std::vector<DiskAlarmEvent>& out, int channel = -1);
    int setNetworkAlarmEvent(const NetworkAlarmEvent& item, int channel = -1);
    int setAllNetworkAlarmEvent(const std::vector<NetworkAlarmEvent>& items, int channel = -1);
    int getNetworkAlarmEvent(int source, NetworkAlarmEvent& out, int channel = -1);
    int getAllNetworkAlarmEvent(std::vector<NetworkAlarmEvent>& out, int channel = -1);
    int setPIRAlarmEvent(const PIRAlarmEvent& item, int channel = -1);
    int setAllPIRAlarmEvent(const std::vector<PIRAlarmEvent>& items, int channel = -1);
    int getPIRAlarmEvent(int source, PIRAlarmEvent& out, int channel = -1);
    int getAllPIRAlarmEvent(std::vector<PIRAlarmEvent>& out, int channel = -1);
    int setMotionDetectEvent(const MotionDetectEvent& item);
    int setAllMotionDetectEvent(const std::vector<MotionDetectEvent>& items);
    int getMotionDetectEvent(int channel, MotionDetectEvent& out);  // -14 without one
    int getAllMotionDetectEvent(std::vector<MotionDetectEvent>& out);
    int setIOAlarmOutActionParam(const IOAlarmOutActionParam& item, int channel = -1);
    int setAllIOAlarmOutActionParam(const std::vector<IOAlarmOutActionParam>& items, int channel = -1);
    int getIOAlarmOutActionParam(int action, IOAlarmOutActionParam& out, int channel = -1);
    int getAllIOAlarmOutActionParam(std::vector<IOAlarmOutActionParam>& out, int channel = -1);
    int testSMTPActionParam(const SMTPActionParam& item, int& state, int channel = -1);  // in the clear
    int setSMTPActionParam(const SMTPActionParam& item, int channel = -1);               // in the clear
    int getSMTPActionParam(SMTPActionParam& out, int channel = -1);
    int getAlarmServiceParam(int ipVersion, AlarmServiceParam& out, int channel = -1);
    int setAlarmServiceParam(const AlarmServiceParam& item, int channel = -1);
    int setManualAlarmParam(int channel, const ManualAlarmParam& item);
    int getAllCameraInfoByAlarmQuery(const AlarmInfoExQueryParam& item, std::vector<CameraInfo>& out);
    int getVideoLostAlarmEvent(int channel, VideoLostAlarmEvent& out);
    int setVideoLostAlarmEvent(int channel, const VideoLostAlarmEvent& item);
    int getNVRIntelligenceAlarmEvent(int channel, NVRIntelligenceAlarmEvent& out);
    int setNVRIntelligenceAlarmEvent(int channel, const NVRIntelligenceAlarmEvent& item);
    int getSystemAlarmParam(SystemAlarmParam& out);
    int setSystemAlarmParam(const SystemAlarmParam& item);
    int setAlarmOutState(int alarmOut, bool on);

private:
    /// Tells apart what one command can do.
    static EtOperatorType operation(int type);

    int write(int command, RequestItems items) { return sendRequest(getSession(), command, items); }

    /// Fills a message or a list.
    template <class Out>
    int read(int command, RequestItems items, Out& out) {
        return sendQuery(getSession(), command, items, out);
    }

    /// Reads what comes with enciphered fields.
    template <class Out>
    int readSecret(int command, RequestItems items, Out& out) {
        Out answer;
        if (const int result = read(command, items, answer)) return result;
        if (!decodeFields(answer)) return quenor::Result::CannotDecipher;
        out = std::move(answer);
        return 0;
    }

    /// Fills one message from a list.
    template <class Record>
    int readFirst(int command, RequestItems items, Record& out, int whenEmpty = quenor::Result::NotConfigured) {
        std::vector<Record> list;
        const int result = read(command, items, list);
        return result == 0 ? takeFirst(list, out, whenEmpty) : result;
    }
    template <class Record>
    static int takeFirst(std::vector<Record>& list, Record& out, int whenEmpty) {
        if (list.empty()) return whenEmpty;
        out = std::move(list.front());
        return 0;
    }

    /// Fills a plain value from a message that holds only this.
    template <class Record, class Value, class Out>
    int readValue(int command, RequestItems items, Value (Record::*get)() const, Out& out) {
        Record answer;
        const int result = read(command, items, answer);
        if (result == 0) out = (answer.*get)();
        return result;
    }

    // Hands a result on, and tells of a failure in the trace. There each operation has a number that stays the same for
    // ever, so that one can search old and new traces for it.
    static constexpr char failureLine[] = "%s %s %d nRet=%d Failed\n";
    static constexpr char bracketedFailureLine[] = "[%s %s %d] nRet=%d Failed\n";
    static int traced(int result, const char* format, const char* name, int number);
};

}  // namespace pelorus
