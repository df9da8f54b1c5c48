#include "vexcore/CMSCameraRegisterInfoParam.h"
#include "vexcore/CMSDeviceRegisterInfoParam.h"
#include "vexcore/CMSExternConfigParam.h"
#include "vexcore/CMSProtocolParam.h"
#include "vexcore/CMSRegisterInfoParam.h"
#include "vexcore/CMSRegisterServerParam.h"
#include "vexcore/CMSStreamParam.h"
#include "vexcore/DeviceServiceParam.h"
#include "vexcore/InetAddr.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/messages/RegisterAlarmServerParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

constexpr auto registerOperation = Operator::other;

RegisterAlarmServerParam toServer(const InetAddr& address) {
    RegisterAlarmServerParam server;
    server.setServerIP(address.getIP());
    server.setServerPort(address.getPORT());
    server.setIPProtoVer(address.getIPProtoVer());
    return server;
}

}  // namespace

// clang-format off

int RemoteHardwareConfigure::setDeviceServiceParam(const DeviceServiceParam& in) { return device().set(55, {}, in); }
int RemoteHardwareConfigure::getDeviceServiceParam(DeviceServiceParam& out) { return device().get(55, {}, out); }
int RemoteHardwareConfigure::setCMSCameraRegisterInfoParam(int camera, const CMSCameraRegisterInfoParam& in) { return device().setOne(73, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getCMSCameraRegisterInfoParam(int camera, CMSCameraRegisterInfoParam& out) { return device().getOne(73, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setCMSCameraRegisterInfoParam(const std::vector<CMSCameraRegisterInfoParam>& in) { return device().set(73, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getCMSCameraRegisterInfoParam(std::vector<CMSCameraRegisterInfoParam>& out) { return device().get(73, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setCMSDeviceRegisterInfoParam(const CMSDeviceRegisterInfoParam& in) { return device().set(74, {}, in); }
int RemoteHardwareConfigure::getCMSDeviceRegisterInfoParam(CMSDeviceRegisterInfoParam& out) { return device().get(74, {}, out); }
int RemoteHardwareConfigure::setCMSExternConfigParam(const CMSExternConfigParam& in) { return device().set(75, {}, in); }
int RemoteHardwareConfigure::getCMSExternConfigParam(CMSExternConfigParam& out) { return device().get(75, {}, out); }
int RemoteHardwareConfigure::setCMSProtocolParam(const CMSProtocolParam& in) { return device().set(76, {}, in); }
int RemoteHardwareConfigure::getCMSProtocolParam(CMSProtocolParam& out) { return device().get(76, {}, out); }
int RemoteHardwareConfigure::setCMSRegisterServerParam(const CMSRegisterServerParam& in) { return device().set(77, {}, in); }
int RemoteHardwareConfigure::getCMSRegisterServerParam(CMSRegisterServerParam& out) { return device().get(77, {}, out); }
int RemoteHardwareConfigure::setCMSStreamParam(const CMSStreamParam& in) { return device().set(78, {}, in); }
int RemoteHardwareConfigure::getCMSStreamParam(CMSStreamParam& out) { return device().get(78, {}, out); }
int RemoteHardwareConfigure::setCMSRegisterInfoParam(const CMSRegisterInfoParam& in) { return device().set(121, {}, in); }
int RemoteHardwareConfigure::getCMSRegisterInfoParam(CMSRegisterInfoParam& out) { return device().get(121, {}, out); }

// clang-format on

int RemoteHardwareConfigure::startAlarmCenter() {
    DeviceServiceParam param;
    param.setAlarmCenterStartFlag(true);
    return setDeviceServiceParam(param);
}
int RemoteHardwareConfigure::stopAlarmCenter() {
    DeviceServiceParam param;
    param.setAlarmCenterStartFlag(false);
    return setDeviceServiceParam(param);
}
int RemoteHardwareConfigure::addRegisterAlarmServer(const InetAddr& server) {
    return device().set(56, {.reserveValue = {1}}, toServer(server), registerOperation);
}
int RemoteHardwareConfigure::deleteRegisterAlarmServer(const InetAddr& server) {
    return device().set(56, {}, toServer(server), registerOperation);
}

}  // namespace vexcore
