#include "vexcore/RemoteSnapshot.h"

#include "platform/Poll.h"
#include "vexcore/AVData.h"
#include "vexcore/RemoteSnapshotParam.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/session/DeviceCall.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {
namespace {

constexpr int defaultTimeoutMs = 15'000;
constexpr int notOpen = -4;

}  // namespace

struct RemoteSnapshot::Pictures {
    PictureReceiver receiver;
    std::shared_ptr<DeviceConnection> source;  // of the last picture
};

RemoteSnapshot::RemoteSnapshot() : pictures_(std::make_unique<Pictures>()) { setTimeout(defaultTimeoutMs); }
RemoteSnapshot::RemoteSnapshot(const DeviceInfo& device) : RemoteSnapshot() { setDeivceInfo(device); }
RemoteSnapshot::RemoteSnapshot(const DeviceInfoEx& device) : RemoteSnapshot() { setDeivceInfo(device); }
RemoteSnapshot::~RemoteSnapshot() = default;

int RemoteSnapshot::getSnapshotPicture(const RemoteSnapshotParam& wanted, AVData& picture) {
    const auto device = connection();
    if (!device) return notOpen;
    if (device != pictures_->source) *pictures_ = Pictures{{}, device};
    const std::string command = buildCommand(901, createXmlString(wanted) + '\0', getDeviceInfo().getDeviceID());
    const quenor::PollDeadline deadline(getTimeout());
    int result = 0;
    do {
        result = pictures_->receiver.ask(*device, command, picture, deadline.left());
    } while (result == 0 && picture.getDataLength() == 0 && deadline.left() > 0);
    if (result == 0 && picture.getDataLength() == 0) return -213;
    picture.setCameraNo(wanted.getCameraID());
    return result;
}

int RemoteSnapshot::getSnapshotPictureV2(const RemoteSnapshotParam& wanted, AVData& picture) {
    const auto device = connection();
    if (!device) return notOpen;
    if (const int result = this->device().send(902, wanted)) return result;
    const int result = pictures_->receiver.receive(*device, picture, getTimeout());
    if (result == 0) picture.setCameraNo(wanted.getCameraID());
    return result;
}

}  // namespace vexcore
