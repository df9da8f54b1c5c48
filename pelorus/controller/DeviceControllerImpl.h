#pragma once

#include <string>
#include <vector>

#include "pelorus/controller/BaseController.h"
#include "pelorus/controller/Exchange.h"
#include "pelorus/controller/FieldProtection.h"
#include "pelorus/messages/MessageNames.h"

namespace pelorus {

/// Everything that a device can be asked, each in one exchange over the attached session. The result is 0, a code of
/// the device, or one of ours: -4 without a session, -501 when the answer lacks what was asked for, -513 when the
/// device has no such item. What an operation fills changes only on success. A channel, stream, disk, port or monitor
/// of -1 stands for all of them.
///
/// Names and passwords travel enciphered where devices expect it: -663 when they can't be (nothing is sent then), -664
/// when those in an answer can't be read. Operations marked "readable" send them as they are.
class DeviceControllerImpl : public BaseController {
public:
    // Device: identity, clock, language, services, software, plain commands
    int getHardwareCapability(int channel, HardwareCapability& out);
    int getSoftwareCapability(int channel, SoftwareCapability& out);
    int getLanguageAbility(int channel, LanguageAbility& out);
    int getSensorAbility(int channel, SensorAbility& out);
    int getTimeZoneAbility(int channel, int language, TimeZoneAbility& out);
    int getTimeZoneParam(int channel, TimeZoneParam& out);
    int getTimeZoneParamByValue(int channel, int value, TimeZoneParam& out);
    int setTimeZoneParam(int channel, const TimeZoneParam& item);
    int getDeviceSummaryInfo(int channel, DeviceSummaryInfo& out);
    int getDeviceSummaryInfoAlt(DeviceSummaryInfo& out);
    int getDeviceName(int channel, std::string& name);
    int setDeviceName(int channel, const std::string& name);
    int getDeviceTime(int channel, DeviceTime& out);
    int setDeviceTime(int channel, const DeviceTime& item);
    int setDeviceId(int channel, const std::string& id);
    int getDeviceId(int channel, std::string& id);
    int getLanguageId(int channel, int& language);
    int setLanguageId(int channel, int language);
    int requestDeviceWorkState(int channel);
    int sendSystemRequest(int channel, const std::string& requestText);
    int getSystemServiceInfo(int channel, SystemServiceInfo& out);
    int setSystemServiceInfo(int channel, const SystemServiceInfo& item);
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
    int getNetworkAbility(int channel, NetworkAbility& out);
    int getI3GAbilityParam(int channel, I3GAbilityParam& out);
    int getWifiAbilityParam(int channel, WifiAbilityParam& out);
    int getWifiParam(int channel, WifiParam& out);         // -5 without one
    int setWifiParam(int channel, const WifiParam& item);  // -664 in place of -663
    int getQuenorDDNSAbility(int channel, QuenorDDNSAbility& out);
    int getQuenorDDNSAbilityWithChannelId(QuenorDDNSAbility& out);
    int getQuenorDDNSParam(QuenorDDNSParam& out);
    int setQuenorDDNSParam(const QuenorDDNSParam& item);  // readable
    int getDevicePort(int channel, DevicePort& out);
    int setDevicePort(int channel, const DevicePort& item);
    int getHostNetwork(int channel, int netId, int ipVersion, HostNetwork& out);     // -14 without one
    int getHostNetworkAlt(int channel, int netId, int ipVersion, HostNetwork& out);  // -14 without one
    int getAllHostNetwork(int channel, std::vector<HostNetwork>& out);
    int getHostNetworkByIPProtoVer(int channel, int ipVersion, HostNetwork& out);  // without one 0, and no change
    int setHostNetwork(int channel, const HostNetwork& item);
    int setAllHostNetwork(int channel, const std::vector<HostNetwork>& items);
    int setMTUParam(int channel, const MTUParam& item);
    int getMTUParam(int channel, MTUParam& out);
    int getI3GPolicyParam(int channel, I3GPolicyParam& out);
    int setI3GPolicyParam(int channel, const I3GPolicyParam& item);
    int getI3GStateParam(int channel, I3GStateParam& out);
    int getAllWifiHotspotParam(int channel, std::vector<WifiHotspotParam>& out);
    int getWifiNetworkParam(int channel, WifiNetworkParam& out);
    int getWifiStateParam(int channel, WifiStateParam& out);
    int getDDNSParam(int channel, DDNSParam& out);
    int setDDNSParam(int channel, const DDNSParam& item);
    int setDDNSParamWithResult(int channel, const DDNSParam& item, int& result);  // readable
    int getAllDDNSProvider(int channel, std::vector<DDNSProvider>& out);
    int getNTPParam(int channel, NTPParam& out);
    int setNTPParam(int channel, const NTPParam& item);
    int getPPPoEParam(int channel, PPPoEParam& out);
    int setPPPoEParam(int channel, const PPPoEParam& item);
    int getBonjourServiceParam(int channel, BonjourServiceParam& out);
    int setBonjourServiceParam(int channel, const BonjourServiceParam& item);
    int getUpnpServiceParam(int channel, UpnpServiceParam& out);
    int setUpnpServiceParam(int channel, const UpnpServiceParam& item);
    int getMulticastParam(int channel, int ipVersion, MulticastParam& out);
    int setMulticastParam(int channel, int ipVersion, const MulticastParam& item);
    int setDevicePortMappingParam(int channel, const DevicePortMappingParam& item);
    int getDevicePortMappingParam(int channel, DevicePortMappingParam& out);
    int setCMSRegisterInfoParam(const CMSRegisterInfoParam& item);
    int getCMSRegisterInfoParam(int channel, CMSRegisterInfoParam& out);
    int setProtocolSecurityParam(int channel, const ProtocolSecurityParam& item);
    int getProtocolSecurityParam(int channel, ProtocolSecurityParam& out);
    int getCMSProtocolParam(int channel, CMSProtocolParam& out);
    int getIPProtoVer(int channel, int& version);
    int setIPProtoVer(int channel, int version);
    int getAllNetworkCardStatus(std::vector<NetworkCardStatus>& out);  // emptied also by a failure
    int setInetAddr(const InetAddr& item);
    int setAlternateInetAddr(const InetAddr& item);
    int getP2PParam(int channel, P2PParam& out);
    int getNetworkPrivilegeAbility(int channel, NetworkPrivilegeAbility& out);
    int getNetworkPrivilegeInfo(int channel, NetworkPrivilegeInfo& out);
    int setNetworkPrivilegeInfo(int channel, const NetworkPrivilegeInfo& item);
    int setTranspondServiceParam(int channel, const TranspondServiceParam& item);

    // Storage: disks, recording, files, backup
    int getDiskAbility(int channel, DiskAbility& out);
    int setAllDiskParam(int channel, const std::vector<DiskParam>& items);
    int setDiskParam(int channel, int disk, const DiskParam& item);
    int getAllDiskParam(int channel, std::vector<DiskParam>& out);
    int getDiskParam(int channel, int disk, DiskParam& out);
    int getAllDiskReport(int channel, std::vector<DiskReport>& out);
    int getDiskReport(int channel, int disk, DiskReport& out);
    int setDiskId(int channel, int disk);
    int getAllRaidInfo(std::vector<RaidInfo>& out);
    int getRaidInfo(int disk, RaidInfo& out);
    int setAllRaidInfo(const std::vector<RaidInfo>& items);
    int setRaidInfo(int disk, const RaidInfo& item);
    int setAllRecordPolicy(const std::vector<RecordPolicy>& items);
    int setRecordPolicy(int channel, const RecordPolicy& item);
    int getAllRecordPolicy(std::vector<RecordPolicy>& out, int mode);
    int getRecordPolicy(int channel, RecordPolicy& out, int mode);  // -14 without one
    int getDataBuffer(int channel, int value, int timeout, DataBuffer& out);
    int getFTPParam(int channel, FTPParam& out);
    int setFTPParam(int channel, const FTPParam& item);
    int setFTPParamWithResult(int channel, const FTPParam& item, int& result);
    int setEtHoldTypeList(int channel, const std::vector<int>& types);
    int setRecordActionParam(int channel, const RecordActionParam& item);
    int getRecordActionParam(int channel, RecordActionParam& out);
    int operateEtFileName(const EtFileName& item);
    int getAllRecordState(std::vector<RecordState>& out);
    int getRecordState(int channel, RecordState& out);
    int getChannelDataBuffer(int channel, DataBuffer& out);
    int setBackupSettingParameter(const BackupSettingParameter& item);
    int getBackupSettingParameter(BackupSettingParameter& out);
    int createBackupTask(const BackupTask& item, int& taskId);  // readable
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
    int sendChannelRecordInfo(int channel, const RecordInfo& item);
    int sendChannelRecordInfoAlt(int channel, const RecordInfo& item);
    int sendRecordInfo(const RecordInfo& item);
    int queryRecordInfoValue(const RecordInfo& item, int& value);
    int setRecordInfoFlagOn(const RecordInfo& item);
    int setRecordInfoFlagOff(const RecordInfo& item);

    // Users: accounts, groups, passwords
    int setDeviceSecurityParam(int channel, const DeviceSecurityParam& item);
    int getDeviceSecurityParam(int channel, DeviceSecurityParam& out);
    int checkUserLogin(const User& user);
    int getUserPasswordLevel(const PrivilegeUser& item, UserPasswordLevel& out);
    int changeUserPassword(int channel, const std::string& oldPassword, const std::string& newPassword);
    int addPrivilegeUser(int channel, const PrivilegeUser& item);
    int deletePrivilegeUser(int channel, const PrivilegeUser& item);
    int modifyPrivilegeUser(int channel, const PrivilegeUser& item);
    int getAllPrivilegeUser(int channel, std::vector<PrivilegeUser>& out);
    int setPrivilegeUserNameAction(int channel, const std::string& userName);
    int resetPrivilegeUserNameAction(int channel, const std::string& userName);
    int getPrivilegeUser(int channel, PrivilegeUser& out);
    int setPrivilegeUser(int channel, const PrivilegeUser& item);     // readable
    int updatePrivilegeUser(int channel, const PrivilegeUser& item);  // readable
    int addPrivilegeGroup(int channel, const PrivilegeGroup& item);
    int deletePrivilegeGroup(int channel, const PrivilegeGroup& item);
    int modifyPrivilegeGroup(int channel, const PrivilegeGroup& item);
    int getAllPrivilegeGroup(int channel, std::vector<PrivilegeGroup>& out);
    int getPrivilegeGroupByName(int channel, const std::string& groupName, PrivilegeGroup& out);
    int getPrivilegeGroupByUserName(int channel, const std::string& userName, PrivilegeGroup& out);
    int getPrivilegeGroup(int channel, PrivilegeGroup& out);
    int setPrivilegeGroup(int channel, const PrivilegeGroup& item);
    int updatePrivilegeGroup(int channel, const PrivilegeGroup& item);
    int setSystemUserParam(int channel, const std::string& systemUser, const std::string& newPassword);  // readable
    int getUserParam(UserParam& out);
    int setUserParam(const UserParam& item);  // readable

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
    int getFisheyeAbility(int channel, FisheyeAbility& out);
    int getFisheyeParam(int channel, FisheyeParam& out);
    int setFisheyeParam(int channel, const FisheyeParam& item);
    int getAllFisheyeVideoLayoutSupport(int channel, std::vector<FisheyeVideoLayoutSupport>& out);
    int getFisheyeVideoLayout(int channel, FisheyeVideoLayout& out);

    // Peripherals: audio, serial ports, PTZ
    int getAudioExAbility(int channel, AudioExAbility& out);
    int getPTZAbilityParam(int channel, PTZAbilityParam& out);
    int getExternUARTAbility(int channel, ExternUARTAbility& out);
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
    int setAllRS485Device(int channel, const std::vector<RS485Device>& items);
    int setRS485Device(int channel, const RS485Device& item);
    int getAllRS485Device(int channel, std::vector<RS485Device>& out);
    int getRS485Device(int channel, int comId, RS485Device& out);
    int setAllRS232Param(int channel, const std::vector<RS232Param>& items);
    int setRS232Param(int channel, const RS232Param& item);
    int getAllRS232Param(int channel, std::vector<RS232Param>& out);
    int getRS232Param(int channel, int comId, RS232Param& out);
    int getPTZParamEx(int channel, PTZParamEx& out);
    int setPTZParamEx(int channel, const PTZParamEx& item);
    int getPTZKeyboardParam(int channel, PTZKeyboardParam& out);
    int setPTZKeyboardParam(int channel, const PTZKeyboardParam& item);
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
    int setIOAlarmEvent(int channel, const IOAlarmEvent& item);
    int setAllIOAlarmEvent(int channel, const std::vector<IOAlarmEvent>& items);
    int getIOAlarmEvent(int channel, int source, IOAlarmEvent& out);
    int getAllIOAlarmEvent(int channel, std::vector<IOAlarmEvent>& out);
    int setDiskAlarmEvent(int channel, const DiskAlarmEvent& item);
    int setAllDiskAlarmEvent(int channel, const std::vector<DiskAlarmEvent>& items);
    int getDiskAlarmEvent(int channel, int source, DiskAlarmEvent& out);
    int getAllDiskAlarmEvent(int channel, std::vector<DiskAlarmEvent>& out);
    int setNetworkAlarmEvent(int channel, const NetworkAlarmEvent& item);
    int setAllNetworkAlarmEvent(int channel, const std::vector<NetworkAlarmEvent>& items);
    int getNetworkAlarmEvent(int channel, int source, NetworkAlarmEvent& out);
    int getAllNetworkAlarmEvent(int channel, std::vector<NetworkAlarmEvent>& out);
    int setPIRAlarmEvent(int channel, const PIRAlarmEvent& item);
    int setAllPIRAlarmEvent(int channel, const std::vector<PIRAlarmEvent>& items);
    int getPIRAlarmEvent(int channel, int source, PIRAlarmEvent& out);
    int getAllPIRAlarmEvent(int channel, std::vector<PIRAlarmEvent>& out);
    int setMotionDetectEvent(const MotionDetectEvent& item);
    int setAllMotionDetectEvent(const std::vector<MotionDetectEvent>& items);
    int getMotionDetectEvent(int channel, MotionDetectEvent& out);  // -14 without one
    int getAllMotionDetectEvent(std::vector<MotionDetectEvent>& out);
    int setIOAlarmOutActionParam(int channel, const IOAlarmOutActionParam& item);
    int setAllIOAlarmOutActionParam(int channel, const std::vector<IOAlarmOutActionParam>& items);
    int getIOAlarmOutActionParam(int channel, int action, IOAlarmOutActionParam& out);
    int getAllIOAlarmOutActionParam(int channel, std::vector<IOAlarmOutActionParam>& out);
    int testSMTPActionParam(int channel, const SMTPActionParam& item, int& state);  // readable
    int setSMTPActionParam(int channel, const SMTPActionParam& item);               // readable
    int getSMTPActionParam(int channel, SMTPActionParam& out);
    int getAlarmServiceParam(int channel, int ipVersion, AlarmServiceParam& out);
    int setAlarmServiceParam(int channel, const AlarmServiceParam& item);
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
    static constexpr int notConfigured = -513;

    /// Tells apart what one command can do.
    static EtOperatorType operation(int type);

    int write(int command, RequestItems items) { return sendRequest(getSession(), command, items); }

    /// Fills a message or a list.
    template <class Out>
    int read(int command, RequestItems items, Out& out) {
        return sendQuery(getSession(), command, items, out);
    }

    /// The same for what comes with enciphered fields.
    template <class Out>
    int readSecret(int command, RequestItems items, Out& out) {
        Out answer;
        if (const int result = read(command, items, answer)) return result;
        if (!decodeFields(answer)) return -664;
        out = std::move(answer);
        return 0;
    }

    /// Fills one message from a list.
    template <class Record>
    int readFirst(int command, RequestItems items, Record& out, int whenEmpty = notConfigured) {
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

    // Hands a result on; a failure is told in the trace with the operation's name and a number that stays when code
    // moves.
    static constexpr char failureLine[] = "%s %s %d nRet=%d Failed\n";
    static constexpr char bracketedFailureLine[] = "[%s %s %d] nRet=%d Failed\n";
    static int traced(int result, const char* format, const char* name, int number);
};

}  // namespace pelorus
