#include "vexcore/BlindAbilityV2.h"
#include "vexcore/DeviceAbility.h"
#include "vexcore/DeviceExAbility.h"
#include "vexcore/OSDFontAbility.h"
#include "vexcore/OSDFormatAbility.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/SensorAbility.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteHardwareConfigure::getDeviceAbility(DeviceAbility& out) { return device().get(40, {}, out); }
int RemoteHardwareConfigure::getDeviceExAbility(DeviceExAbility& out) { return device().get(50, {}, out); }
int RemoteHardwareConfigure::getOSDFormatAbility(OSDFormatAbility& out) { return device().get(83, {}, out); }
int RemoteHardwareConfigure::getOSDFontAbility(OSDFontAbility& out) { return device().get(111, {}, out); }
int RemoteHardwareConfigure::getBlindAreaAbility(BlindAbilityV2& out) { return device().get(119, {}, out); }
int RemoteHardwareConfigure::getSensorAbility(SensorAbility& out) { return device().get(120, {}, out); }

// clang-format on

}  // namespace vexcore
