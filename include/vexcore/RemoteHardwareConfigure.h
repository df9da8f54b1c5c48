#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class AVStreamMulticastAddr;
class AVStreamParam;
class AlarmInDevice;
class AlarmOutDevice;
class BlindAbilityV2;
class BonjourServiceParam;
class BroadcastParam;
class CMSCameraRegisterInfoParam;
class CMSDeviceRegisterInfoParam;
class CMSExternConfigParam;
class CMSProtocolParam;
class CMSRegisterInfoParam;
class CMSRegisterServerParam;
class CMSStreamParam;
class CameraDevice;
class CashRegistersParam;
class CommunicationParam;
class DDNSParam;
class DDNSParamV2;
class DDNSProvider;
class DeviceAVStreamParam;
class DeviceAbility;
class DeviceBaseInfo;
class DeviceExAbility;
class DevicePort;
class DeviceSecurityParam;
class DeviceServiceParam;
class DeviceSummaryInfo;
class DeviceWorkState;
class DiskStatistic;
class FTPParam;
class HostNetwork;
class I3GAbilityParam;
class I3GNetworkParam;
class I3GPolicyParam;
class I3GStateParam;
class IPFilterParam;
class LiveVideoLayout;
class LoudhailerParam;
class MTUParam;
class MonitorParam;
class MulticastParam;
class NTPParam;
class NTPParamV2;
class NVRDeviceAbility;
class NetworkParam;
class OSDFontAbility;
class OSDFormatAbility;
class PPPoEParam;
class PTZKeyboardParam;
class PTZParam;
class PTZPreset;
class PTZTimer;
class ROIInfoParam;
class RS485Device;
class SMTPParam;
class SVCStreamParam;
class ScanRegistersParam;
class SensorAbility;
class SnapshotParamEX;
class SourceResolution;
class TimeStruct;
class TimeZoneAbility;
class TimeZoneParam;
class ToneArmParam;
class TrafficSnapshotPolicy;
class UpnpServiceParam;
class VideoEncodeQuality;
class VideoLoseDetectionEvent;
class VideoOSDFont;
class VideoOSDInfo;
class VideoOSDInfoEx;
class VideoQuality;
class WifiAbilityParam;
class WifiHotspotParam;
class WifiNetworkParam;
class WifiParam;
class WifiStateParam;

/// Reads and changes the settings of a device: its network, clock, ports, pictures, texts and attached devices. Where a
/// camera is asked for, they count from 1; the "All" forms are about all of them.
///
/// `kind` is 1 for a camera and 2 for a recorder, which reads its commands in another form; the object knows its own.
///
/// Of settings that exist in several forms (Ex, V2, V3) take the highest. A device that refuses it knows an earlier
/// one.
class VEXCORE_API RemoteHardwareConfigure : public virtual RemoteObject {
public:
    RemoteHardwareConfigure() = default;
    explicit RemoteHardwareConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteHardwareConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    // The device itself
    int setDeviceId(const char* id, std::uint8_t kind = ownKind);
    int setDeviceName(const char* name, std::uint8_t kind = ownKind);
    int setWorkingMode(int mode);
    int getWorkingMode(int& mode);
    int setSystemLanguage(int language);
    int getSystemLanguage(int& language);
    /// Answered without a login, whether or not the object is open.
    int getSummaryInfo(DeviceSummaryInfo& info, std::uint8_t kind = ownKind);
    static int getSystemInfo(const InetAddr& address, DeviceSummaryInfo& info, int transferProtocol,
                             std::uint8_t kind = ownKind);
    int getDeviceWorkState(DeviceWorkState& state);
    int getDeviceDiskInfo(std::vector<DiskStatistic>& disks);
    /// Formats the disks of the device.
    int formatDisk();
    int formatDiskEx(const char* name, int fileSystem);
    int setCommunicationParam(const CommunicationParam& param);
    int getCommunicationParam(CommunicationParam& param);
    int setVideoOutSwitchFlag(bool isOn);
    int getVideoOutSwitchFlag(bool& isOn);
    int setWindowMode(int mode);
    int getWindowMode(int& mode);
    /// The address from which this computer reaches the device.
    int getSocketIP(std::string& ip) const;

    // The device's clock. Seconds count from 1970, UTC.
    int setDeviceTime(const TimeStruct& time);
    int getDeviceTime(TimeStruct& time);
    int setDeviceTime(unsigned long seconds);
    int getDeviceTime(unsigned long& seconds);
    int setTimeZoneParam(const TimeZoneParam& param, std::uint8_t kind = ownKind);
    int getTimeZoneParam(TimeZoneParam& param, std::uint8_t kind = ownKind);
    int getDefaultTimeZoneParam(int zone, TimeZoneParam& param, std::uint8_t kind = ownKind);
    int getTimeZoneAbility(int zone, TimeZoneAbility& ability);

    // What the device can do
    int getDeviceAbility(DeviceAbility& ability);
    int getDeviceExAbility(DeviceExAbility& ability);
    int getOSDFormatAbility(OSDFormatAbility& ability);
    int getOSDFontAbility(OSDFontAbility& ability);
    int getBlindAreaAbility(BlindAbilityV2& ability);
    int getSensorAbility(SensorAbility& ability);

    // Streams and pictures
    int setAVStreamParam(int camera, const std::vector<AVStreamParam>& streams);
    int getAVStreamParam(int camera, std::vector<AVStreamParam>& streams);
    int setAVStreamParam(int camera, int stream, const AVStreamParam& param);
    int getAVStreamParam(int camera, int stream, AVStreamParam& param);
    int setAllAVStreamParam(const std::vector<AVStreamParam>& streams);
    int getAllAVStreamParam(std::vector<AVStreamParam>& streams);
    int setAVStreamMulticastAddr(int camera, const AVStreamMulticastAddr& address);
    int getAVStreamMulticastAddr(int camera, AVStreamMulticastAddr& address);
    int setAllAVStreamMulticastAddr(const std::vector<AVStreamMulticastAddr>& addresses);
    int getAllAVStreamMulticastAddr(std::vector<AVStreamMulticastAddr>& addresses);
    int getAllDeviceAVStreamParam(std::vector<DeviceAVStreamParam>& params);
    int setVideoQuality(int camera, const VideoQuality& quality);
    int getVideoQuality(int camera, VideoQuality& quality);
    int setVideoEncodeQuality(int camera, const VideoEncodeQuality& quality);
    int getVideoEncodeQuality(int camera, int imageFormat, VideoEncodeQuality& quality);
    int setAllVideoEncodeQuality(int camera, const std::vector<VideoEncodeQuality>& qualities);
    int getAllVideoEncodeQuality(int camera, std::vector<VideoEncodeQuality>& qualities);
    int setSourceResolution(int camera, const SourceResolution& resolution);
    int getSourceResolution(int camera, SourceResolution& resolution);
    int setAllSourceResolution(const std::vector<SourceResolution>& resolutions);
    int getAllSourceResolution(std::vector<SourceResolution>& resolutions);
    int setSVCStreamParam(int camera, int stream, const SVCStreamParam& param);
    int getSVCStreamParam(int camera, int stream, SVCStreamParam& param);
    // Regions of interest are encoded better than the rest.
    int setROIInfoParam(int camera, int stream, const std::vector<ROIInfoParam>& regions);
    int getROIInfoParam(int camera, int stream, std::vector<ROIInfoParam>& regions);
    /// The address at which players find a stream, with its zero byte in at most `size` bytes.
    int getStreamURI(int camera, int stream, int transferProtocol, char* uri, int size, int& length);
    int setSnapshotParamEX(const SnapshotParamEX& param);
    int getSnapshotParamEX(SnapshotParamEX& param);
    int setTrafficSnapshotPolicy(const TrafficSnapshotPolicy& policy);
    int getTrafficSnapshotPolicy(TrafficSnapshotPolicy& policy);

    // Texts in the picture. The Ex and _V3 forms are one setting, as a list or as one record: take _V3. _V2 is for
    // older cameras.
    int setVideoOSDEx(int camera, const std::vector<VideoOSDInfoEx>& texts);
    int getVideoOSDEx(int camera, std::vector<VideoOSDInfoEx>& texts);
    int setAllVideoOSDEx(const std::vector<VideoOSDInfoEx>& texts);
    int getAllVideoOSDEx(std::vector<VideoOSDInfoEx>& texts);
    int setVideoOSDEx(int camera, int imageFormat, const VideoOSDInfoEx& texts);
    int getVideoOSDEx(int camera, int imageFormat, VideoOSDInfoEx& texts);
    int setVideoOSD_V3(int camera, const VideoOSDInfoEx& texts);
    int getVideoOSD_V3(int camera, VideoOSDInfoEx& texts);
    int setAllVideoOSD_V3(const std::vector<VideoOSDInfoEx>& texts);
    int getAllVideoOSD_V3(std::vector<VideoOSDInfoEx>& texts);
    int setVideoOSD_V2(int camera, const VideoOSDInfo& texts);
    int getVideoOSD_V2(int camera, VideoOSDInfo& texts);
    int setAllVideoOSD_V2(const std::vector<VideoOSDInfo>& texts);
    int getAllVideoOSD_V2(std::vector<VideoOSDInfo>& texts);
    int setVideoOSDFont(int camera, const VideoOSDFont& font);
    int getVideoOSDFont(int camera, VideoOSDFont& font);
    int setAllVideoOSDFont(const std::vector<VideoOSDFont>& fonts);
    int getAllVideoOSDFont(std::vector<VideoOSDFont>& fonts);

    // Pan, tilt and zoom
    int setPTZParam(int camera, const PTZParam& param);
    int getPTZParam(int camera, PTZParam& param);
    int setAllPTZParam(const std::vector<PTZParam>& params);
    int getAllPTZParam(std::vector<PTZParam>& params);
    int setIPDomePTZId(int id);
    int getIPDomePTZId(int& id);
    int setPTZPreset(int camera, const std::vector<PTZPreset>& presets);
    int getPTZPreset(int camera, std::vector<PTZPreset>& presets);
    int deletePTZPreset(int camera, const std::vector<PTZPreset>& presets);
    int setPTZTimer(int camera, const PTZTimer& timer);
    int getPTZTimer(int camera, PTZTimer& timer);
    int setAllPTZTimer(const std::vector<PTZTimer>& timers);
    int getAllPTZTimer(std::vector<PTZTimer>& timers);
    int setPTZKeyboardParam(const PTZKeyboardParam& param);
    int getPTZKeyboardParam(PTZKeyboardParam& param);

    // Attached devices
    int setCameraDevice(int camera, const CameraDevice& device);
    int getCameraDevice(int camera, CameraDevice& device);
    int setAllCameraDevice(const std::vector<CameraDevice>& devices);
    int getAllCameraDevice(std::vector<CameraDevice>& devices);
    int setAlarmInDevice(int id, const AlarmInDevice& device, std::uint8_t kind = ownKind);
    int getAlarmInDevice(int id, AlarmInDevice& device, std::uint8_t kind = ownKind);
    int setAllAlarmInDevice(const std::vector<AlarmInDevice>& devices, std::uint8_t kind = ownKind);
    int getAllAlarmInDevice(std::vector<AlarmInDevice>& devices, std::uint8_t kind = ownKind);
    int setAlarmOutDevice(int id, const AlarmOutDevice& device, std::uint8_t kind = ownKind);
    int getAlarmOutDevice(int id, AlarmOutDevice& device, std::uint8_t kind = ownKind);
    int setAllAlarmOutDevice(const std::vector<AlarmOutDevice>& devices, std::uint8_t kind = ownKind);
    int getAllAlarmOutDevice(std::vector<AlarmOutDevice>& devices, std::uint8_t kind = ownKind);
    int setToneArmParam(int camera, const ToneArmParam& param);
    int getToneArmParam(int camera, ToneArmParam& param);
    int setAllToneArmParam(const std::vector<ToneArmParam>& params);
    int getAllToneArmParam(std::vector<ToneArmParam>& params);
    int setLoudhailerParam(int camera, const LoudhailerParam& param);
    int getLoudhailerParam(int camera, LoudhailerParam& param);
    int setAllLoudhailerParam(const std::vector<LoudhailerParam>& params);
    int getAllLoudhailerParam(std::vector<LoudhailerParam>& params);
    int setCashRegistersParam(const CashRegistersParam& param);
    int getCashRegistersParam(CashRegistersParam& param);
    int setScanRegistersParam(const ScanRegistersParam& param);
    int getScanRegistersParam(ScanRegistersParam& param);
    int setVideoLoseDetectionEvent(int camera, const VideoLoseDetectionEvent& event);
    int getVideoLoseDetectionEvent(int camera, VideoLoseDetectionEvent& event);
    int setAllVideoLoseDetectionEvent(const std::vector<VideoLoseDetectionEvent>& events);
    int getAllVideoLoseDetectionEvent(std::vector<VideoLoseDetectionEvent>& events);

    // Alarm centres and central platforms
    int setDeviceServiceParam(const DeviceServiceParam& param);
    int getDeviceServiceParam(DeviceServiceParam& param);
    int startAlarmCenter();
    int stopAlarmCenter();
    int addRegisterAlarmServer(const InetAddr& server);
    int deleteRegisterAlarmServer(const InetAddr& server);
    int setCMSCameraRegisterInfoParam(int camera, const CMSCameraRegisterInfoParam& param);
    int getCMSCameraRegisterInfoParam(int camera, CMSCameraRegisterInfoParam& param);
    int setCMSCameraRegisterInfoParam(const std::vector<CMSCameraRegisterInfoParam>& params);
    int getCMSCameraRegisterInfoParam(std::vector<CMSCameraRegisterInfoParam>& params);
    int setCMSDeviceRegisterInfoParam(const CMSDeviceRegisterInfoParam& param);
    int getCMSDeviceRegisterInfoParam(CMSDeviceRegisterInfoParam& param);
    int setCMSExternConfigParam(const CMSExternConfigParam& param);
    int getCMSExternConfigParam(CMSExternConfigParam& param);
    int setCMSProtocolParam(const CMSProtocolParam& param);
    int getCMSProtocolParam(CMSProtocolParam& param);
    int setCMSRegisterServerParam(const CMSRegisterServerParam& param);
    int getCMSRegisterServerParam(CMSRegisterServerParam& param);
    int setCMSStreamParam(const CMSStreamParam& param);
    int getCMSStreamParam(CMSStreamParam& param);
    int setCMSRegisterInfoParam(const CMSRegisterInfoParam& param);
    int getCMSRegisterInfoParam(CMSRegisterInfoParam& param);

    // Recorders: cameras, screens and layouts
    int setNVRDeviceAccessParam(const std::vector<DeviceBaseInfo>& cameras);
    int getNVRDeviceAccessParam(std::vector<DeviceBaseInfo>& cameras);
    int getNVRDeviceAbility(NVRDeviceAbility& ability);
    int setMonitorParam(const MonitorParam& param);
    int getMonitorParamList(std::vector<MonitorParam>& params);
    /// -404 (DamagedCommandBody) when there is no such monitor.
    int getMonitorParam(int monitor, MonitorParam& param);
    int setShareLiveVideoLayoutList(const std::vector<LiveVideoLayout>& layouts);
    int getShareLiveVideoLayoutList(std::vector<LiveVideoLayout>& layouts);
    int setPrivateLiveVideoLayoutList(const std::string& user, const std::vector<LiveVideoLayout>& layouts);
    int getPrivateLiveVideoLayoutList(const std::string& user, std::vector<LiveVideoLayout>& layouts);

    // Network. ipVersion is 1 for IPv4 and 2 for IPv6.
    int setHostNetwork(int ipVersion, const HostNetwork& network);
    int getHostNetwork(int ipVersion, HostNetwork& network);
    int getAdslHostNetwork(int ipVersion, HostNetwork& network);
    int setHostNetworkList(const std::vector<HostNetwork>& networks);
    int getHostNetworkList(std::vector<HostNetwork>& networks);
    int setHostNetwork(int ipVersion, int netId, const HostNetwork& network);
    int getHostNetwork(int ipVersion, int netId, HostNetwork& network);
    int setNetworkParamList(const std::vector<NetworkParam>& adapters);
    int getNetworkParamList(std::vector<NetworkParam>& adapters);
    int setDevicePort(const DevicePort& ports, std::uint8_t kind = ownKind);
    int getDevicePort(DevicePort& ports, std::uint8_t kind = ownKind);
    int setWebServerPort(std::uint16_t port);
    int getWebServerPort(std::uint16_t& port);
    int setMTUParam(const MTUParam& param);
    int getMTUParam(MTUParam& param);
    int setIPFilterParam(const IPFilterParam& param);
    int getIPFilterParam(IPFilterParam& param);
    int setDeviceSecurityParam(const DeviceSecurityParam& param);
    int getDeviceSecurityParam(DeviceSecurityParam& param);

    // Services
    int setNTPParam(int ipVersion, const NTPParam& param, std::uint8_t kind = ownKind);
    int getNTPParam(int ipVersion, NTPParam& param, std::uint8_t kind = ownKind);
    int setNTPParamV2(int ipVersion, const NTPParamV2& param, std::uint8_t kind = ownKind);
    int getNTPParamV2(int ipVersion, NTPParamV2& param, std::uint8_t kind = ownKind);
    int setPPPoEParam(const PPPoEParam& param);
    int getPPPoEParam(PPPoEParam& param);
    int setDDNSParam(const DDNSParam& param);
    int getDDNSParam(DDNSParam& param);
    int setDDNSParamV2(const DDNSParamV2& param);
    int getDDNSParamV2(DDNSParamV2& param);
    int getDDNSProviderList(std::vector<DDNSProvider>& providers);
    /// The device tries the settings and tells how that went.
    int testDDNSParam(const DDNSParamV2& param, int& result);
    int setFTPParam(int ipVersion, const FTPParam& param);
    int getFTPParam(int ipVersion, FTPParam& param);
    int setSMTPParam(const SMTPParam& param);
    int getSMTPParam(SMTPParam& param);
    int setSMTPParamEx(const SMTPParam& param);
    int getSMTPParamEx(SMTPParam& param);
    /// The device sends a mail and tells how that went.
    int testSMTP(const SMTPParam& param, int& state);
    int setBonjourServiceParam(const BonjourServiceParam& param, std::uint8_t kind = ownKind);
    int getBonjourServiceParam(BonjourServiceParam& param, std::uint8_t kind = ownKind);
    int setUpnpServiceParam(const UpnpServiceParam& param, std::uint8_t kind = ownKind);
    int getUpnpServiceParam(UpnpServiceParam& param, std::uint8_t kind = ownKind);
    int setBroadcastParam(const BroadcastParam& param, std::uint8_t kind = ownKind);
    int getBroadcastParam(BroadcastParam& param, std::uint8_t kind = ownKind);
    int setMulticastParam(const MulticastParam& param);
    int setMulticastParam(const std::vector<MulticastParam>& params);
    int getMulticastParam(std::vector<MulticastParam>& params);

    // Wireless
    int setWifiParam(const WifiParam& param);
    int getWifiParam(WifiParam& param);
    int setWifiHotspotParam(const std::vector<WifiHotspotParam>& hotspots);
    int getWifiHotspotParam(std::vector<WifiHotspotParam>& hotspots);
    int getWifiStateParam(WifiStateParam& state);
    int getWifiAbilityParam(WifiAbilityParam& ability);
    int getWifiNetworkParam(WifiNetworkParam& network);
    int set3GPolicyParam(const I3GPolicyParam& policy);
    int get3GPolicyParam(I3GPolicyParam& policy);
    int get3GStateParam(I3GStateParam& state);
    int get3GAbilityParam(I3GAbilityParam& ability);
    int get3GNetworkParam(I3GNetworkParam& network);

    // Serial ports
    int setRS485Device(int com, const RS485Device& port);
    int getRS485Device(int com, RS485Device& port);
    int setAllRS485Device(const std::vector<RS485Device>& ports);
    int getAllRS485Device(std::vector<RS485Device>& ports);
};

}  // namespace vexcore
