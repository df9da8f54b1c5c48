#include "vexcore/RemoteProtocolConfig.h"
#include "vexcore/ProtocolConfigAbility.h"
#include "vexcore/ProtocolConfigParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteProtocolConfig::setProtocolConfigParam(const ProtocolConfigParam& in) { return device().set(861, {}, in); }
int RemoteProtocolConfig::getProtocolConfigParam(ProtocolConfigParam& out) { return device().get(861, {}, out); }
int RemoteProtocolConfig::getProtocolConfigAbility(ProtocolConfigAbility& out) { return device().get(862, {}, out); }

// clang-format on

}  // namespace vexcore
