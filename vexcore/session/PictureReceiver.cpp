#include "vexcore/session/PictureReceiver.h"

#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {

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
