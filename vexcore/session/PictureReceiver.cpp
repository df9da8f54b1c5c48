#include "vexcore/session/PictureReceiver.h"

#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {

int PictureReceiver::ask(DeviceConnection& connection, const std::string& command, AVData& picture, int timeoutMs) {
    return connection.startMedia(command, [&] { return receive(connection, picture, timeoutMs); });
}

int PictureReceiver::receive(DeviceConnection& connection, AVData& picture, int timeoutMs) {
    packets_.clear();
    int refusal = 0;
    const auto next = [&] {
        refusal = refusalIn(packets_.waiting());
        return refusal == 0 ? packets_.nextPicture(picture) : refusal;
    };
    const int result = receiveNext(connection, packets_, next, timeoutMs);
    const bool isAnswered = result == 0 || refusal != 0;
    return isAnswered ? result : connection.giveUp(result);  // the rest of a late one is for nobody
}

}  // namespace vexcore
