#include "base/Results.h"
#include "pelorus/controller/DeviceControllerImpl.h"
#include "pelorus/messages/BonjourServiceParam.h"
#include "pelorus/messages/CMSProtocolParam.h"
#include "pelorus/messages/CMSRegisterInfoParam.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/DDNSParam.h"
#include "pelorus/messages/DDNSProvider.h"
#include "pelorus/messages/DevicePort.h"
#include "pelorus/messages/DevicePortMappingParam.h"
#include "pelorus/messages/EtAdapterType.h"
#include "pelorus/messages/EtIPProtoVer.h"
#include "pelorus/messages/EtResult.h"
#include "pelorus/messages/HostNetwork.h"
#include "pelorus/messages/I3GAbilityParam.h"
#include "pelorus/messages/I3GPolicyParam.h"
#include "pelorus/messages/I3GStateParam.h"
#include "pelorus/messages/InetAddr.h"
#include "pelorus/messages/MTUParam.h"
#include "pelorus/messages/MulticastParam.h"
#include "pelorus/messages/NTPParam.h"
#include "pelorus/messages/NetId.h"
#include "pelorus/messages/NetworkAbility.h"
#include "pelorus/messages/NetworkCardStatus.h"
#include "pelorus/messages/NetworkPrivilegeAbility.h"
#include "pelorus/messages/NetworkPrivilegeInfo.h"
#include "pelorus/messages/P2PParam.h"
#include "pelorus/messages/PPPoEParam.h"
#include "pelorus/messages/ProtocolSecurityParam.h"
#include "pelorus/messages/QuenorDDNSAbility.h"
#include "pelorus/messages/QuenorDDNSParam.h"
#include "pelorus/messages/TranspondServiceParam.h"
#include "pelorus/messages/UpnpServiceParam.h"
#include "pelorus/messages/WifiAbilityParam.h"
#include "pelorus/messages/WifiHotspotParam.h"
#include "pelorus/messages/WifiNetworkParam.h"
#include "pelorus/messages/WifiParam.h"
#include "pelorus/messages/WifiStateParam.h"

namespace pelorus {

int DeviceControllerImpl::getNetworkAbility(NetworkAbility& out, int channel) {
    return read(30017, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getI3GAbilityParam(int channel, I3GAbilityParam& out) {
    return read(30023, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getWifiAbilityParam(int channel, WifiAbilityParam& out) {
    return read(30027, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getWifiParam(int channel, WifiParam& out) {
    std::vector<WifiParam> items;
    const int result = readSecret(32651, {ChannelId(channel)}, items);
    return result == 0 ? takeFirst(items, out, quenor::Result::InvalidFunction) : result;
}
int DeviceControllerImpl::setWifiParam(int channel, const WifiParam& item) {
    const auto items = enciphered(std::vector{item});
    return items ? write(32653, {ChannelId(channel), *items}) : quenor::Result::CannotDecipher;
}

int DeviceControllerImpl::getQuenorDDNSAbility(QuenorDDNSAbility& out, int channel) {
    return read(30035, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::getQuenorDDNSAbilityWithChannelId(QuenorDDNSAbility& out) {
    return read(30035, {ChannelId(-1)}, out);
}
int DeviceControllerImpl::getQuenorDDNSParam(QuenorDDNSParam& out) { return read(32708, {ChannelId(-1)}, out); }
int DeviceControllerImpl::setQuenorDDNSParam(const QuenorDDNSParam& item) {
    return write(32710, {ChannelId(-1), item});
}

int DeviceControllerImpl::getDevicePort(DevicePort& out, int channel) { return read(30523, {ChannelId(channel)}, out); }
int DeviceControllerImpl::setDevicePort(const DevicePort& item, int channel) {
    return write(30525, {ChannelId(channel), item});
}

int DeviceControllerImpl::getHostNetwork(int netId, int ipVersion, HostNetwork& out, int channel) {
    return readFirst(32504, {ChannelId(channel), NetId(netId), EtIPProtoVer(ipVersion), EtAdapterType(1)}, out,
                     quenor::Result::QueueEmpty);
}
int DeviceControllerImpl::getHostNetworkAlt(int netId, int ipVersion, HostNetwork& out, int channel) {
    return readFirst(32520, {ChannelId(channel), NetId(netId), EtIPProtoVer(ipVersion), EtAdapterType(1)}, out,
                     quenor::Result::QueueEmpty);
}
int DeviceControllerImpl::getAllHostNetwork(std::vector<HostNetwork>& out, int channel) {
    return read(32504, {ChannelId(channel), NetId(-1), EtAdapterType(1)}, out);
}
int DeviceControllerImpl::getHostNetworkByIPProtoVer(int ipVersion, HostNetwork& out, int channel) {
    return readFirst(32504, {ChannelId(channel), EtIPProtoVer(ipVersion), EtAdapterType(2)}, out, 0);
}
int DeviceControllerImpl::setHostNetwork(const HostNetwork& item, int channel) {
    return write(32506, {ChannelId(channel), EtAdapterType(1), std::vector{item}});
}
int DeviceControllerImpl::setAllHostNetwork(const std::vector<HostNetwork>& items, int channel) {
    return write(32506, {ChannelId(channel), EtAdapterType(1), items});
}

int DeviceControllerImpl::setMTUParam(const MTUParam& item, int channel) {
    return write(32514, {ChannelId(channel), item});
}
int DeviceControllerImpl::getMTUParam(MTUParam& out, int channel) { return read(32512, {ChannelId(channel)}, out); }

int DeviceControllerImpl::getI3GPolicyParam(int channel, I3GPolicyParam& out) {
    return read(32601, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setI3GPolicyParam(int channel, const I3GPolicyParam& item) {
    return write(32603, {ChannelId(channel), item});
}

int DeviceControllerImpl::getI3GStateParam(int channel, I3GStateParam& out) {
    return read(32604, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getAllWifiHotspotParam(int channel, std::vector<WifiHotspotParam>& out) {
    return read(32654, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getWifiNetworkParam(int channel, WifiNetworkParam& out) {
    return read(32657, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getWifiStateParam(int channel, WifiStateParam& out) {
    return read(32660, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getDDNSParam(DDNSParam& out, int channel) {
    return readSecret(32701, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setDDNSParam(const DDNSParam& item, int channel) {
    return write(32703, {ChannelId(channel), enciphered(item)});
}
int DeviceControllerImpl::setDDNSParamWithResult(const DDNSParam& item, int& result, int channel) {
    return readValue(32705, {ChannelId(channel), item}, &EtResult::getCode, result);
}

int DeviceControllerImpl::getAllDDNSProvider(std::vector<DDNSProvider>& out, int channel) {
    return read(32706, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getNTPParam(NTPParam& out, int channel) { return read(32712, {ChannelId(channel)}, out); }
int DeviceControllerImpl::setNTPParam(const NTPParam& item, int channel) {
    return write(32714, {ChannelId(channel), item});
}

int DeviceControllerImpl::getPPPoEParam(PPPoEParam& out, int channel) {
    return readSecret(32716, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setPPPoEParam(const PPPoEParam& item, int channel) {
    return write(32718, {ChannelId(channel), enciphered(item)});
}

int DeviceControllerImpl::getBonjourServiceParam(BonjourServiceParam& out, int channel) {
    return read(32725, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setBonjourServiceParam(const BonjourServiceParam& item, int channel) {
    return write(32727, {ChannelId(channel), item});
}

int DeviceControllerImpl::getUpnpServiceParam(UpnpServiceParam& out, int channel) {
    return read(32732, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setUpnpServiceParam(const UpnpServiceParam& item, int channel) {
    return write(32734, {ChannelId(channel), item});
}

int DeviceControllerImpl::getMulticastParam(int ipVersion, MulticastParam& out, int channel) {
    return read(32737, {ChannelId(channel), EtIPProtoVer(ipVersion)}, out);
}
int DeviceControllerImpl::setMulticastParam(int ipVersion, const MulticastParam& item, int channel) {
    return write(32739, {ChannelId(channel), EtIPProtoVer(ipVersion), std::vector{item}});
}

int DeviceControllerImpl::setDevicePortMappingParam(const DevicePortMappingParam& item, int channel) {
    return write(34016, {ChannelId(channel), item});
}
int DeviceControllerImpl::getDevicePortMappingParam(DevicePortMappingParam& out, int channel) {
    return read(34014, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::setCMSRegisterInfoParam(const CMSRegisterInfoParam& item) { return write(32014, {item}); }
int DeviceControllerImpl::getCMSRegisterInfoParam(CMSRegisterInfoParam& out, int channel) {
    return read(32012, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::setProtocolSecurityParam(const ProtocolSecurityParam& item, int channel) {
    return write(32023, {ChannelId(channel), item});
}
int DeviceControllerImpl::getProtocolSecurityParam(ProtocolSecurityParam& out, int channel) {
    return read(32021, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getCMSProtocolParam(CMSProtocolParam& out, int channel) {
    return read(32010, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getIPProtoVer(int& version, int channel) {
    return readValue(41271, {ChannelId(channel)}, &EtIPProtoVer::getIPProtoVer, version);
}
int DeviceControllerImpl::setIPProtoVer(int version, int channel) {
    return write(41273, {ChannelId(channel), EtIPProtoVer(version)});
}

int DeviceControllerImpl::getAllNetworkCardStatus(std::vector<NetworkCardStatus>& out) {
    out.clear();
    return read(40016, {}, out);
}

int DeviceControllerImpl::setInetAddr(const InetAddr& item) { return write(31538, {item}); }

int DeviceControllerImpl::setAlternateInetAddr(const InetAddr& item) { return write(17010, {item}); }

int DeviceControllerImpl::getP2PParam(P2PParam& out, int channel) { return read(32740, {ChannelId(channel)}, out); }

int DeviceControllerImpl::getNetworkPrivilegeAbility(NetworkPrivilegeAbility& out, int channel) {
    return read(32744, {ChannelId(channel)}, out);
}

int DeviceControllerImpl::getNetworkPrivilegeInfo(NetworkPrivilegeInfo& out, int channel) {
    return read(32746, {ChannelId(channel)}, out);
}
int DeviceControllerImpl::setNetworkPrivilegeInfo(const NetworkPrivilegeInfo& item, int channel) {
    return write(32748, {ChannelId(channel), item});
}

int DeviceControllerImpl::setTranspondServiceParam(const TranspondServiceParam& item, int channel) {
    return write(60001, {ChannelId(channel), item});
}

}  // namespace pelorus
