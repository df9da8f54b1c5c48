#include <string>

#include "vexcore/RemoteDeviceCtrl.h"
#include "vexcore/Results.h"
#include "vexcore/TimeRebootParam.h"
#include "vexcore/messages/HoldType.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteDeviceCtrl::restart() { return device().send(601); }
int RemoteDeviceCtrl::shutDown() { return device().send(602); }
int RemoteDeviceCtrl::reset() { return device().send(607); }
int RemoteDeviceCtrl::keepAlive() { return device().send(22); }
int RemoteDeviceCtrl::setTimeRebootParam(const TimeRebootParam& in) { return device().set(620, {}, in); }
int RemoteDeviceCtrl::getTimeRebootParam(TimeRebootParam& out) { return device().get(620, {}, out); }

// clang-format on

int RemoteDeviceCtrl::reset(std::vector<int> typesToKeep) {
    std::vector<HoldType> types(typesToKeep.size());
    for (std::size_t i = 0; i < types.size(); ++i) types[i].setType(typesToKeep[i]);
    return device().send(619, types);
}

int RemoteDeviceCtrl::exeCommand(const char* command, int length, char* answer, int size, int& answerLength) {
    if (!command || !answer) return Result::NullPointer;
    if (length < 0 || size < 0) return Result::InvalidParameter;
    std::string output;
    const int result = device().askBytes(99, {command, static_cast<std::size_t>(length)}, 98, output);
    if (result != 0) return result;
    answerLength = static_cast<int>(output.copy(answer, static_cast<std::size_t>(size)));
    return 0;
}

}  // namespace vexcore
