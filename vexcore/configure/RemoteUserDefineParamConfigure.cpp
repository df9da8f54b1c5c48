#include "vexcore/RemoteUserDefineParamConfigure.h"
#include "vexcore/UserDefineParam.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteUserDefineParamConfigure::insertParam(const std::vector<UserDefineParam>& in) { return device().set(51, {}, in); }
int RemoteUserDefineParamConfigure::selectParam(const std::vector<UserDefineParam>& wanted, std::vector<UserDefineParam>& out) { return device().select(51, {}, wanted, out); }
int RemoteUserDefineParamConfigure::selectAllParam(std::vector<UserDefineParam>& out) { return selectParam(std::vector<UserDefineParam>(), out); }
int RemoteUserDefineParamConfigure::deleteParam(const std::vector<UserDefineParam>& in) { return device().set(51, {}, in, Operator::remove); }
int RemoteUserDefineParamConfigure::deleteAllParam() { return deleteParam(std::vector<UserDefineParam>()); }

// clang-format on

}  // namespace vexcore
