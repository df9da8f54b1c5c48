#include "vexcore/I3GAbilityParam.h"
#include "vexcore/I3GNetworkParam.h"
#include "vexcore/I3GPolicyParam.h"
#include "vexcore/I3GStateParam.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/WifiAbilityParam.h"
#include "vexcore/WifiHotspotParam.h"
#include "vexcore/WifiNetworkParam.h"
#include "vexcore/WifiParam.h"
#include "vexcore/WifiStateParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteHardwareConfigure::setWifiParam(const WifiParam& in) { return device().setOne(96, {}, in); }
int RemoteHardwareConfigure::getWifiParam(WifiParam& out) { return device().getOne(96, {}, out); }
int RemoteHardwareConfigure::setWifiHotspotParam(const std::vector<WifiHotspotParam>& in) { return device().set(97, {}, in); }
int RemoteHardwareConfigure::getWifiHotspotParam(std::vector<WifiHotspotParam>& out) { return device().get(97, {}, out); }
int RemoteHardwareConfigure::getWifiStateParam(WifiStateParam& out) { return device().get(98, {}, out); }
int RemoteHardwareConfigure::getWifiAbilityParam(WifiAbilityParam& out) { return device().get(99, {}, out); }
int RemoteHardwareConfigure::getWifiNetworkParam(WifiNetworkParam& out) { return device().get(100, {}, out); }
int RemoteHardwareConfigure::set3GPolicyParam(const I3GPolicyParam& in) { return device().set(101, {}, in); }
int RemoteHardwareConfigure::get3GPolicyParam(I3GPolicyParam& out) { return device().get(101, {}, out); }
int RemoteHardwareConfigure::get3GStateParam(I3GStateParam& out) { return device().get(102, {}, out); }
int RemoteHardwareConfigure::get3GAbilityParam(I3GAbilityParam& out) { return device().get(103, {}, out); }
int RemoteHardwareConfigure::get3GNetworkParam(I3GNetworkParam& out) { return device().get(112, {}, out); }

// clang-format on

}  // namespace vexcore
