#include "vexcore/session/FrameReceiver.h"

#include "platform/Poll.h"
#include "vexcore/protocol/CommandHead.h"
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
        if (const int result = next(); result != MediaPacketReader::NotYet) return result;
        const int count = connection.receiveMedia(packets.room(), deadline.left());
        if (count < 0) return count;
        packets.received(static_cast<std::size_t>(count));
    }
}

int receiveFrame(DeviceConnection& connection, MediaPacketReader& packets, AVData& frame, int timeoutMs) {
    return receiveNext(
        connection, packets, [&] { return packets.next(frame); }, timeoutMs);
}

int PictureReceiver::ask(DeviceConnection& connection, const std::string& command, AVData& picture, int timeoutMs) {
    if (owed_ != command) {
        if (!owed_.empty()) connection.giveUp(0);  // nobody wants the rest of that one
        packets_.clear();
        if (const int result = connection.startMedia(command)) return result;
    }
    const int result = receiveNow(connection, picture, timeoutMs);
    owed_ = result == MediaPacketReader::NotYet ? command : std::string();
    return result == 0 || !owed_.empty() ? result : connection.giveUp(result);
}

int PictureReceiver::receiveNow(DeviceConnection& connection, AVData& picture, int timeoutMs) {
    const auto next = [&] {
        const int refusal = refusalIn(packets_.waiting());
        return refusal == 0 ? packets_.next(picture) : refusal;
    };
    return receiveNext(connection, packets_, next, timeoutMs);
}

int PictureReceiver::receive(DeviceConnection& connection, AVData& picture, int timeoutMs) {
    packets_.clear();
    owed_.clear();
    const int result = receiveNow(connection, picture, timeoutMs);
    return result == 0 ? 0 : connection.giveUp(result);
}

}  // namespace vexcore
