#include "vexcore/DeviceBaseInfo.h"
#include "vexcore/LiveVideoLayout.h"
#include "vexcore/MonitorParam.h"
#include "vexcore/NVRDeviceAbility.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/messages/User.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteHardwareConfigure::setNVRDeviceAccessParam(const std::vector<DeviceBaseInfo>& in) { return device().set(62, {}, in); }
int RemoteHardwareConfigure::getNVRDeviceAccessParam(std::vector<DeviceBaseInfo>& out) { return device().get(62, {}, out); }
int RemoteHardwareConfigure::getNVRDeviceAbility(NVRDeviceAbility& out) { return device().get(64, {}, out); }
int RemoteHardwareConfigure::setMonitorParam(const MonitorParam& in) { return device().setOne(65, {}, in); }
int RemoteHardwareConfigure::getMonitorParamList(std::vector<MonitorParam>& out) { return device().get(65, {}, out); }
int RemoteHardwareConfigure::setShareLiveVideoLayoutList(const std::vector<LiveVideoLayout>& in) { return device().send(952, in); }
int RemoteHardwareConfigure::getShareLiveVideoLayoutList(std::vector<LiveVideoLayout>& out) { return device().ask(951, 952, out); }

// clang-format on

int RemoteHardwareConfigure::getMonitorParam(int monitor, MonitorParam& param) {
    std::vector<MonitorParam> all;
    if (const int result = getMonitorParamList(all)) return result;
    std::erase_if(all, [monitor](const MonitorParam& each) { return each.getMonitorId() != monitor; });
    return takeOnly(std::move(all), param);
}

int RemoteHardwareConfigure::setPrivateLiveVideoLayoutList(const std::string& user,
                                                           const std::vector<LiveVideoLayout>& layouts) {
    return device().send(954, layouts, user);
}
int RemoteHardwareConfigure::getPrivateLiveVideoLayoutList(const std::string& user,
                                                           std::vector<LiveVideoLayout>& layouts) {
    User asked;
    asked.setName(user.c_str());
    return device().ask(953, asked, 952, layouts);
}

}  // namespace vexcore
