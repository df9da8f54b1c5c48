#include "vexcore/RemoteDeviceMcuInfo.h"
#include "vexcore/DeviceMcuInfo.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

int RemoteDeviceMcuInfo::getDeviceMcuInfo(DeviceMcuInfo& info) { return device().ask(871, DeviceMcuInfo(), 871, info); }

}  // namespace vexcore
