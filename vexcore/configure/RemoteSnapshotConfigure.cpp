#include "vexcore/RemoteSnapshotConfigure.h"
#include "vexcore/SnapshotParam.h"
#include "vexcore/SnapshotPolicy.h"
#include "vexcore/SnapshotSpaceInfo.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

// clang-format off

int RemoteSnapshotConfigure::setSnapshot(int camera, const SnapshotParam& in) { return device().setOne(32, {.cameraId = camera}, in); }
int RemoteSnapshotConfigure::getSnapshot(int camera, SnapshotParam& out) { return device().getOne(32, {.cameraId = camera}, out); }
int RemoteSnapshotConfigure::setAllSnapshot(const std::vector<SnapshotParam>& in) { return device().set(32, {.cameraId = -1}, in); }
int RemoteSnapshotConfigure::getAllSnapshot(std::vector<SnapshotParam>& out) { return device().get(32, {.cameraId = -1}, out); }
int RemoteSnapshotConfigure::setSnapshotPolicy(int camera, const SnapshotPolicy& in) { return device().setOne(60, {.cameraId = camera}, in); }
int RemoteSnapshotConfigure::getSnapshotPolicy(int camera, SnapshotPolicy& out) { return device().getOne(60, {.cameraId = camera}, out); }
int RemoteSnapshotConfigure::setAllSnapshotPolicy(const std::vector<SnapshotPolicy>& in) { return device().set(60, {.cameraId = -1}, in); }
int RemoteSnapshotConfigure::getAllSnapshotPolicy(std::vector<SnapshotPolicy>& out) { return device().get(60, {.cameraId = -1}, out); }
int RemoteSnapshotConfigure::setSnapshotSpaceInfo(const SnapshotSpaceInfo& in) { return device().set(61, {.cameraId = -1}, in); }
int RemoteSnapshotConfigure::getSnapshotSpaceInfo(SnapshotSpaceInfo& out) { return device().get(61, {.cameraId = -1}, out); }

// clang-format on

}  // namespace vexcore
