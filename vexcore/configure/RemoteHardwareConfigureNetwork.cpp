#include "vexcore/BonjourServiceParam.h"
#include "vexcore/BroadcastParam.h"
#include "vexcore/DDNSParam.h"
#include "vexcore/DDNSParamV2.h"
#include "vexcore/DDNSProvider.h"
#include "vexcore/DevicePort.h"
#include "vexcore/DeviceSecurityParam.h"
#include "vexcore/FTPParam.h"
#include "vexcore/HostNetwork.h"
#include "vexcore/IPFilterParam.h"
#include "vexcore/MTUParam.h"
#include "vexcore/MulticastParam.h"
#include "vexcore/NTPParam.h"
#include "vexcore/NTPParamV2.h"
#include "vexcore/NetworkParam.h"
#include "vexcore/PPPoEParam.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/SMTPParam.h"
#include "vexcore/UpnpServiceParam.h"
#include "vexcore/messages/DDNSTestResultQuery.h"
#include "vexcore/messages/SMTPTestResultQuery.h"
#include "vexcore/messages/WebParam.h"
#include "vexcore/protocol/Timeouts.h"
#include "vexcore/session/DeviceCall.h"
#include "vexcore/session/SecuredAccounts.h"

namespace vexcore {
namespace {

constexpr int lanAdapter = 1;
constexpr int adslAdapter = 2;

ConfigureParam adapter(int ipVersion, int kind, int netId = 0) {
    return {.ipProtoVer = ipVersion, .reserveValue = {kind, netId}};
}

}  // namespace

// clang-format off

int RemoteHardwareConfigure::setHostNetwork(int ip, const HostNetwork& in) { return device().set(12, {.ipProtoVer = ip}, in); }
int RemoteHardwareConfigure::getHostNetwork(int ip, HostNetwork& out) { return device().get(12, adapter(ip, lanAdapter), out); }
int RemoteHardwareConfigure::getAdslHostNetwork(int ip, HostNetwork& out) { return device().get(12, adapter(ip, adslAdapter), out); }
int RemoteHardwareConfigure::setHostNetworkList(const std::vector<HostNetwork>& in) { return device().set(66, adapter(1, lanAdapter, -1), in); }
int RemoteHardwareConfigure::getHostNetworkList(std::vector<HostNetwork>& out) { return device().get(66, adapter(1, lanAdapter, -1), out); }
int RemoteHardwareConfigure::setHostNetwork(int ip, int netId, const HostNetwork& in) { return device().setOne(66, adapter(ip, lanAdapter, netId), in); }
int RemoteHardwareConfigure::getHostNetwork(int ip, int netId, HostNetwork& out) { return device().getOne(66, adapter(ip, lanAdapter, netId), out); }
int RemoteHardwareConfigure::setNetworkParamList(const std::vector<NetworkParam>& in) { return device().set(113, {}, in); }
int RemoteHardwareConfigure::getNetworkParamList(std::vector<NetworkParam>& out) { return device().get(113, {}, out); }
int RemoteHardwareConfigure::setDevicePort(const DevicePort& in, std::uint8_t kind) { return device(kind).set(47, {}, in); }
int RemoteHardwareConfigure::getDevicePort(DevicePort& out, std::uint8_t kind) { return device(kind).get(47, {}, out); }
int RemoteHardwareConfigure::setMTUParam(const MTUParam& in) { return device().set(115, {}, in); }
int RemoteHardwareConfigure::getMTUParam(MTUParam& out) { return device().get(115, {}, out); }
int RemoteHardwareConfigure::setIPFilterParam(const IPFilterParam& in) { return device().set(114, {}, in); }
int RemoteHardwareConfigure::getIPFilterParam(IPFilterParam& out) { return device().get(114, {}, out); }
int RemoteHardwareConfigure::setDeviceSecurityParam(const DeviceSecurityParam& in) {
    const int result = device().set(118, {}, in);
    const bool isEncrypted = in.getCommunicationSecurityParam().getCommunicationEncryptFlag();
    if (result == 0) SecuredAccounts::getInstance().setTls(getDeviceInfo(), isEncrypted);
    return result;
}
int RemoteHardwareConfigure::getDeviceSecurityParam(DeviceSecurityParam& out) { return device().get(118, {}, out); }

int RemoteHardwareConfigure::setNTPParam(int ip, const NTPParam& in, std::uint8_t kind) { return device(kind).set(14, {.ipProtoVer = ip}, in); }
int RemoteHardwareConfigure::getNTPParam(int ip, NTPParam& out, std::uint8_t kind) { return device(kind).get(14, {.ipProtoVer = ip}, out); }
int RemoteHardwareConfigure::setNTPParamV2(int ip, const NTPParamV2& in, std::uint8_t kind) { return device(kind).set(123, {.ipProtoVer = ip}, in); }
int RemoteHardwareConfigure::getNTPParamV2(int ip, NTPParamV2& out, std::uint8_t kind) { return device(kind).get(123, {.ipProtoVer = ip}, out); }
int RemoteHardwareConfigure::setPPPoEParam(const PPPoEParam& in) { return device().set(15, {}, in); }
int RemoteHardwareConfigure::getPPPoEParam(PPPoEParam& out) { return device().get(15, {}, out); }
int RemoteHardwareConfigure::setDDNSParam(const DDNSParam& in) { return device().set(16, {}, in); }
int RemoteHardwareConfigure::getDDNSParam(DDNSParam& out) { return device().get(16, {}, out); }
int RemoteHardwareConfigure::setDDNSParamV2(const DDNSParamV2& in) { return device().set(124, {}, in); }
int RemoteHardwareConfigure::getDDNSParamV2(DDNSParamV2& out) { return device().get(124, {}, out); }
int RemoteHardwareConfigure::getDDNSProviderList(std::vector<DDNSProvider>& out) { return device().get(104, {}, out); }
int RemoteHardwareConfigure::setFTPParam(int ip, const FTPParam& in) { return device().set(41, {.ipProtoVer = ip}, in); }
int RemoteHardwareConfigure::getFTPParam(int ip, FTPParam& out) { return device().get(41, {.ipProtoVer = ip}, out); }
int RemoteHardwareConfigure::setSMTPParam(const SMTPParam& in) { return device().set(48, {}, in); }
int RemoteHardwareConfigure::getSMTPParam(SMTPParam& out) { return device().get(48, {}, out); }
int RemoteHardwareConfigure::setSMTPParamEx(const SMTPParam& in) { return device().set(93, {}, in); }
int RemoteHardwareConfigure::getSMTPParamEx(SMTPParam& out) { return device().get(93, {}, out); }
int RemoteHardwareConfigure::setBonjourServiceParam(const BonjourServiceParam& in, std::uint8_t kind) { return device(kind).set(94, {}, in); }
int RemoteHardwareConfigure::getBonjourServiceParam(BonjourServiceParam& out, std::uint8_t kind) { return device(kind).get(94, {}, out); }
int RemoteHardwareConfigure::setUpnpServiceParam(const UpnpServiceParam& in, std::uint8_t kind) { return device(kind).set(95, {}, in); }
int RemoteHardwareConfigure::getUpnpServiceParam(UpnpServiceParam& out, std::uint8_t kind) { return device(kind).get(95, {}, out); }
int RemoteHardwareConfigure::setBroadcastParam(const BroadcastParam& in, std::uint8_t kind) { return device(kind).set(46, {}, in); }
int RemoteHardwareConfigure::getBroadcastParam(BroadcastParam& out, std::uint8_t kind) { return device(kind).get(46, {}, out); }
int RemoteHardwareConfigure::setMulticastParam(const MulticastParam& in) { return setMulticastParam(std::vector{in}); }
int RemoteHardwareConfigure::setMulticastParam(const std::vector<MulticastParam>& in) { return device().set(108, {}, in); }
int RemoteHardwareConfigure::getMulticastParam(std::vector<MulticastParam>& out) { return device().get(108, {}, out); }

// clang-format on

int RemoteHardwareConfigure::setWebServerPort(std::uint16_t port) {
    return device().setValue(80, {}, &WebParam::setWebServerPort, port);
}

int RemoteHardwareConfigure::getWebServerPort(std::uint16_t& port) {
    WebParam answer;
    const int result = device().select(80, {}, WebParam(), answer);  // here a question has a value too
    if (result == 0) port = answer.getWebServerPort();
    return result;
}

int RemoteHardwareConfigure::testDDNSParam(const DDNSParamV2& param, int& result) {
    DDNSTestResultQuery answer;
    const int asked = device().waitAtLeast(Timeouts::work).askPart(417, {}, param, 418, answer);
    if (asked == 0) result = answer.getResult();
    return asked;
}

int RemoteHardwareConfigure::testSMTP(const SMTPParam& param, int& state) {
    SMTPTestResultQuery answer;
    const int asked = device().waitAtLeast(Timeouts::work).ask(413, param, 414, answer);
    if (asked == 0) state = answer.getState();
    return asked;
}

}  // namespace vexcore
