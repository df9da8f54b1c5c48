#include "vexcore/session/FrameReceiver.h"

#include "platform/Poll.h"
#include "vexcore/AVDescription.h"
#include "vexcore/DeviceInfoEx.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/UdpCommandHead.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {

int refusalIn(std::string_view bytes) {
    ResponseCommand response;
    const bool isResponse =
        bytes.size() > UdpCommandHead::length && response.read(bytes.substr(UdpCommandHead::length)) == 0;
    return isResponse ? response.resultOf(response.command) : 0;
}

int receiveNext(DeviceConnection& connection, MediaPacketReader& packets, const std::function<int()>& next,
                int timeoutMs) {
    const quenor::PollDeadline deadline(timeoutMs);
    for (;;) {
        if (const int result = next(); result != Result::NothingReceived) return result;
        const int count = connection.receiveMedia(packets.room(), deadline.left());
        if (count < 0) return count;
        packets.received(static_cast<std::size_t>(count));
    }
}

int receiveFrame(DeviceConnection& connection, MediaPacketReader& packets, AVData& frame, int timeoutMs) {
    return receiveNext(
        connection, packets, [&] { return packets.next(frame); }, timeoutMs);
}

void nameSource(AVDescription& frame, const DeviceInfoEx& device, int cameraId) {
    frame.setCameraNo(cameraId);
    if (*device.getDeviceID() != '\0') frame.setDeviceId(device.getDeviceID());
}

}  // namespace vexcore
