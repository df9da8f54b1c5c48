#include "vexcore/RemoteSnapshot.h"

#include <algorithm>
#include <array>

#include "platform/Poll.h"
#include "vexcore/AVData.h"
#include "vexcore/RemoteSnapshotParam.h"
#include "vexcore/Results.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/FrameReceiver.h"
#include "vexcore/session/PictureReceiver.h"

namespace vexcore {
namespace {

constexpr int defaultTimeoutMs = 15'000;
constexpr int pauseMs = 200;

std::string writeQuestion(int command, const RemoteSnapshotParam& wanted, const DeviceInfoEx& device) {
    return buildCommand(command, createXmlString(wanted) + '\0', device.getDeviceID());
}

/// A camera without a picture, for want of a signal perhaps, isn't to be kept busy. Closing ends the pause.
void pause(DeviceConnection& device, int timeoutMs) {
    std::array<quenor::PollItem, 1> items;
    items[0].handle = device.getSocketHandle();
    quenor::pollItems(items, std::min(pauseMs, timeoutMs));
}

}  // namespace

struct RemoteSnapshot::Pictures : PictureReceiver {};

RemoteSnapshot::RemoteSnapshot() : pictures_(std::make_unique<Pictures>()) { setTimeout(defaultTimeoutMs); }
RemoteSnapshot::RemoteSnapshot(const DeviceInfo& device) : RemoteSnapshot() { setDeivceInfo(device); }
RemoteSnapshot::RemoteSnapshot(const DeviceInfoEx& device) : RemoteSnapshot() { setDeivceInfo(device); }
RemoteSnapshot::RemoteSnapshot(RemoteSnapshot&& other) noexcept
    : RemoteObject(static_cast<RemoteObject&&>(other)), pictures_(std::make_unique<Pictures>()) {
    pictures_.swap(other.pictures_);
}
RemoteSnapshot::~RemoteSnapshot() = default;

int RemoteSnapshot::getSnapshotPicture(const RemoteSnapshotParam& wanted, AVData& picture) {
    const auto device = connection();
    if (!device) return Result::NullPointer;
    const std::string command = writeQuestion(901, wanted, getDeviceInfo());
    const quenor::PollDeadline deadline(getTimeout());
    for (;;) {
        if (const int result = pictures_->ask(*device, command, picture, deadline.left())) return result;
        if (picture.getDataLength() > 0) break;
        if (deadline.left() == 0) return Result::NothingReceived;
        pause(*device, deadline.left());
    }
    nameSource(picture, getDeviceInfo(), wanted.getCameraID());
    return 0;
}

int RemoteSnapshot::getSnapshotPictureV2(const RemoteSnapshotParam& wanted, AVData& picture) {
    const auto device = connection();
    if (!device) return Result::NullPointer;
    const std::string command = writeQuestion(902, wanted, getDeviceInfo());
    const int result = pictures_->askAndHear(*device, command, picture, getTimeout());
    if (result == 0) nameSource(picture, getDeviceInfo(), wanted.getCameraID());
    return result;
}

}  // namespace vexcore
