#include "vexcore/PTZKeyboardParam.h"
#include "vexcore/PTZParam.h"
#include "vexcore/PTZPreset.h"
#include "vexcore/PTZTimer.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {
namespace {

constexpr int domeSetting = 1;

}  // namespace

// clang-format off

int RemoteHardwareConfigure::setPTZParam(int camera, const PTZParam& in) { return device().setOne(8, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getPTZParam(int camera, PTZParam& out) { return device().getOne(8, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllPTZParam(const std::vector<PTZParam>& in) { return device().set(8, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllPTZParam(std::vector<PTZParam>& out) { return device().get(8, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setPTZPreset(int camera, const std::vector<PTZPreset>& in) { return device().set(29, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getPTZPreset(int camera, std::vector<PTZPreset>& out) { return device().get(29, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::deletePTZPreset(int camera, const std::vector<PTZPreset>& in) { return device().set(29, {.cameraId = camera}, in, Operator::remove); }
int RemoteHardwareConfigure::setPTZTimer(int camera, const PTZTimer& in) { return device().setOne(86, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getPTZTimer(int camera, PTZTimer& out) { return device().getOne(86, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllPTZTimer(const std::vector<PTZTimer>& in) { return device().set(86, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllPTZTimer(std::vector<PTZTimer>& out) { return device().get(86, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setPTZKeyboardParam(const PTZKeyboardParam& in) { return device().set(59, {}, in); }
int RemoteHardwareConfigure::getPTZKeyboardParam(PTZKeyboardParam& out) { return device().get(59, {}, out); }

// clang-format on

int RemoteHardwareConfigure::setIPDomePTZId(int id) {
    PTZParam param;
    param.setPTZDeviceId(id);
    return device().setOne(8, {.cameraId = 1, .reserveValue = {domeSetting}}, param);
}
int RemoteHardwareConfigure::getIPDomePTZId(int& id) {
    PTZParam param;
    const int result = device().getOne(8, {.cameraId = 1, .reserveValue = {domeSetting}}, param);
    if (result == 0) id = param.getPTZDeviceId();
    return result;
}

}  // namespace vexcore
