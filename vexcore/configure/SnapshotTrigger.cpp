#include "vexcore/RemoteSnapshotTriggerConfigure.h"
#include "vexcore/messages/CameraID.h"
#include "vexcore/session/DeviceCall.h"

namespace vexcore {

int RemoteSnapshotTriggerConfigure::triggerSnapshot(int camera, int) {
    CameraID wanted;
    wanted.setCameraID(camera);
    return device().send(811, wanted);
}

}  // namespace vexcore
