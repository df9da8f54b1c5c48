#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "vexcore/RemoteObject.h"

namespace vexcore {

class AVStreamMulticastAddr;
class BonjourServiceParam;
class BroadcastParam;
class DDNSParam;
class DDNSParamV2;
class DDNSProvider;
class DevicePort;
class DeviceSecurityParam;
class FTPParam;
class HostNetwork;
class I3GAbilityParam;
class I3GNetworkParam;
class I3GPolicyParam;
class I3GStateParam;
class IPFilterParam;
class MTUParam;
class MulticastParam;
class NTPParam;
class NTPParamV2;
class NetworkParam;
class PPPoEParam;
class RS485Device;
class SMTPParam;
class UpnpServiceParam;
class WifiAbilityParam;
class WifiHotspotParam;
class WifiNetworkParam;
class WifiParam;
class WifiStateParam;

/// Reads and changes the settings of a device: its network, clock, ports, pictures, texts and attached devices. Where a
/// camera is asked for, they count from 1; the "All" forms are about all of them.
///
/// `kind` is 1 for a camera and 2 for a recorder, which reads its commands in another form.
class VEXCORE_API RemoteHardwareConfigure : public virtual RemoteObject {
public:
    RemoteHardwareConfigure() = default;
    explicit RemoteHardwareConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemoteHardwareConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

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
    int setDevicePort(const DevicePort& ports, std::uint8_t kind = 1);
    int getDevicePort(DevicePort& ports, std::uint8_t kind = 1);
    int setWebServerPort(std::uint16_t port);
    int getWebServerPort(std::uint16_t& port);
    int setMTUParam(const MTUParam& param);
    int getMTUParam(MTUParam& param);
    int setIPFilterParam(const IPFilterParam& param);
    int getIPFilterParam(IPFilterParam& param);
    int setDeviceSecurityParam(const DeviceSecurityParam& param);
    int getDeviceSecurityParam(DeviceSecurityParam& param);

    // Services
    int setNTPParam(int ipVersion, const NTPParam& param, std::uint8_t kind = 1);
    int getNTPParam(int ipVersion, NTPParam& param, std::uint8_t kind = 1);
    int setNTPParamV2(int ipVersion, const NTPParamV2& param, std::uint8_t kind = 1);
    int getNTPParamV2(int ipVersion, NTPParamV2& param, std::uint8_t kind = 1);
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
    int setBonjourServiceParam(const BonjourServiceParam& param, std::uint8_t kind = 1);
    int getBonjourServiceParam(BonjourServiceParam& param, std::uint8_t kind = 1);
    int setUpnpServiceParam(const UpnpServiceParam& param, std::uint8_t kind = 1);
    int getUpnpServiceParam(UpnpServiceParam& param, std::uint8_t kind = 1);
    int setBroadcastParam(const BroadcastParam& param);
    int getBroadcastParam(BroadcastParam& param);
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
