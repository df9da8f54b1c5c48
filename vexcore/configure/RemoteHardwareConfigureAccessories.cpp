#include "vexcore/AlarmInDevice.h"
#include "vexcore/AlarmOutDevice.h"
#include "vexcore/CameraDevice.h"
#include "vexcore/CashRegistersParam.h"
#include "vexcore/LoudhailerParam.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/ScanRegistersParam.h"
#include "vexcore/ToneArmParam.h"
#include "vexcore/VideoLoseDetectionEvent.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteHardwareConfigure::setCameraDevice(int camera, const CameraDevice& in) { return device().setOne(23, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getCameraDevice(int camera, CameraDevice& out) { return device().getOne(23, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllCameraDevice(const std::vector<CameraDevice>& in) { return device().set(23, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllCameraDevice(std::vector<CameraDevice>& out) { return device().get(23, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setAlarmInDevice(int id, const AlarmInDevice& in, std::uint8_t kind) { return device(kind).setOne(20, {.alarmInId = id}, in); }
int RemoteHardwareConfigure::getAlarmInDevice(int id, AlarmInDevice& out, std::uint8_t kind) { return device(kind).getOne(20, {.alarmInId = id}, out); }
int RemoteHardwareConfigure::setAllAlarmInDevice(const std::vector<AlarmInDevice>& in, std::uint8_t kind) { return device(kind).set(20, {.alarmInId = -1}, in); }
int RemoteHardwareConfigure::getAllAlarmInDevice(std::vector<AlarmInDevice>& out, std::uint8_t kind) { return device(kind).get(20, {.alarmInId = -1}, out); }
int RemoteHardwareConfigure::setAlarmOutDevice(int id, const AlarmOutDevice& in, std::uint8_t kind) { return device(kind).setOne(21, {.alarmOutId = id}, in); }
int RemoteHardwareConfigure::getAlarmOutDevice(int id, AlarmOutDevice& out, std::uint8_t kind) { return device(kind).getOne(21, {.alarmOutId = id}, out); }
int RemoteHardwareConfigure::setAllAlarmOutDevice(const std::vector<AlarmOutDevice>& in, std::uint8_t kind) { return device(kind).set(21, {.alarmOutId = -1}, in); }
int RemoteHardwareConfigure::getAllAlarmOutDevice(std::vector<AlarmOutDevice>& out, std::uint8_t kind) { return device(kind).get(21, {.alarmOutId = -1}, out); }
int RemoteHardwareConfigure::setToneArmParam(int camera, const ToneArmParam& in) { return device().setOne(42, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getToneArmParam(int camera, ToneArmParam& out) { return device().getOne(42, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllToneArmParam(const std::vector<ToneArmParam>& in) { return device().set(42, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllToneArmParam(std::vector<ToneArmParam>& out) { return device().get(42, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setLoudhailerParam(int camera, const LoudhailerParam& in) { return device().setOne(43, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getLoudhailerParam(int camera, LoudhailerParam& out) { return device().getOne(43, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllLoudhailerParam(const std::vector<LoudhailerParam>& in) { return device().set(43, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllLoudhailerParam(std::vector<LoudhailerParam>& out) { return device().get(43, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setCashRegistersParam(const CashRegistersParam& in) { return device().set(71, {}, in); }
int RemoteHardwareConfigure::getCashRegistersParam(CashRegistersParam& out) { return device().get(71, {}, out); }
int RemoteHardwareConfigure::setScanRegistersParam(const ScanRegistersParam& in) { return device().set(107, {}, in); }
int RemoteHardwareConfigure::getScanRegistersParam(ScanRegistersParam& out) { return device().get(107, {}, out); }
int RemoteHardwareConfigure::setVideoLoseDetectionEvent(int camera, const VideoLoseDetectionEvent& in) { return device().setOne(89, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getVideoLoseDetectionEvent(int camera, VideoLoseDetectionEvent& out) { return device().getOne(89, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllVideoLoseDetectionEvent(const std::vector<VideoLoseDetectionEvent>& in) { return device().set(89, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllVideoLoseDetectionEvent(std::vector<VideoLoseDetectionEvent>& out) { return device().get(89, {.cameraId = -1}, out); }

// clang-format on

}  // namespace vexcore
