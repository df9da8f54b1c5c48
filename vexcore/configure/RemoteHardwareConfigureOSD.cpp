#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/VideoOSDFont.h"
#include "vexcore/VideoOSDInfo.h"
#include "vexcore/VideoOSDInfoEx.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteHardwareConfigure::setVideoOSDEx(int camera, const std::vector<VideoOSDInfoEx>& in) { return device().set(58, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getVideoOSDEx(int camera, std::vector<VideoOSDInfoEx>& out) { return device().get(58, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllVideoOSDEx(const std::vector<VideoOSDInfoEx>& in) { return device().set(58, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllVideoOSDEx(std::vector<VideoOSDInfoEx>& out) { return device().get(58, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setVideoOSDEx(int camera, int imageFormat, const VideoOSDInfoEx& in) { return device().setOne(58, {.cameraId = camera, .imageFormatId = imageFormat}, in); }
int RemoteHardwareConfigure::getVideoOSDEx(int camera, int imageFormat, VideoOSDInfoEx& out) { return device().getOne(58, {.cameraId = camera, .imageFormatId = imageFormat}, out); }
int RemoteHardwareConfigure::setVideoOSD_V3(int camera, const VideoOSDInfoEx& in) { return device().setOne(58, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getVideoOSD_V3(int camera, VideoOSDInfoEx& out) { return device().getOne(58, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllVideoOSD_V3(const std::vector<VideoOSDInfoEx>& in) { return device().set(58, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllVideoOSD_V3(std::vector<VideoOSDInfoEx>& out) { return device().get(58, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setVideoOSD_V2(int camera, const VideoOSDInfo& in) { return device().setOne(30, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getVideoOSD_V2(int camera, VideoOSDInfo& out) { return device().getOne(30, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllVideoOSD_V2(const std::vector<VideoOSDInfo>& in) { return device().set(30, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllVideoOSD_V2(std::vector<VideoOSDInfo>& out) { return device().get(30, {.cameraId = -1}, out); }
int RemoteHardwareConfigure::setVideoOSDFont(int camera, const VideoOSDFont& in) { return device().setOne(110, {.cameraId = camera}, in); }
int RemoteHardwareConfigure::getVideoOSDFont(int camera, VideoOSDFont& out) { return device().getOne(110, {.cameraId = camera}, out); }
int RemoteHardwareConfigure::setAllVideoOSDFont(const std::vector<VideoOSDFont>& in) { return device().set(110, {.cameraId = -1}, in); }
int RemoteHardwareConfigure::getAllVideoOSDFont(std::vector<VideoOSDFont>& out) { return device().get(110, {.cameraId = -1}, out); }

// clang-format on

}  // namespace vexcore
