#include "vexcore/RS485Device.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteHardwareConfigure::setRS485Device(int com, const RS485Device& in) { return device().setOne(9, {.comId = com}, in); }
int RemoteHardwareConfigure::getRS485Device(int com, RS485Device& out) { return device().getOne(9, {.comId = com}, out); }
int RemoteHardwareConfigure::setAllRS485Device(const std::vector<RS485Device>& in) { return device().set(9, {.comId = -1}, in); }
int RemoteHardwareConfigure::getAllRS485Device(std::vector<RS485Device>& out) { return device().get(9, {.comId = -1}, out); }

// clang-format on

}  // namespace vexcore
