#include "vexcore/RemoteSnapshotTriggerConfigure.h"
#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/messages/CameraID.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/session/DeviceCall.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/FrameReceiver.h"
#include "vexcore/session/PictureReceiver.h"

namespace vexcore {
namespace {

CameraID nameOf(int camera) {
    CameraID name;
    name.setCameraID(camera);
    return name;
}

int keep(const AVData& taken, AVData& picture) {
    const int length = taken.getDataLength();
    picture.free();
    const bool fits =
        length == 0 || (picture.alloc(static_cast<unsigned>(length)) && picture.copyData(taken.getData(), length));
    if (fits) picture.setDescription(taken);
    return fits ? 0 : Result::NoRoom;
}

}  // namespace

int RemoteSnapshotTriggerConfigure::triggerSnapshot(int camera, int) { return device().send(811, nameOf(camera)); }

int RemoteSnapshotTriggerConfigure::getSnapshotPicture(int camera, AVData& picture) {
    const auto device = connection();
    if (!device) return Result::NotOpen;
    const std::string command =
        buildCommand(812, createXmlString(nameOf(camera)) + '\0', getDeviceInfo().getDeviceID());
    return device->startMedia(command, [&] {
        PictureReceiver receiver;
        AVData taken;
        const int result = receiver.receive(*device, taken, getTimeout());
        nameSource(taken, getDeviceInfo(), camera);
        return result == 0 ? keep(taken, picture) : result;
    });
}

}  // namespace vexcore
