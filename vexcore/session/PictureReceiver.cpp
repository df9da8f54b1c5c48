#include "vexcore/session/PictureReceiver.h"

#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/session/DeviceConnection.h"
#include "vexcore/session/FrameReceiver.h"

namespace vexcore {

int PictureReceiver::ask(DeviceConnection& connection, const std::string& command, AVData& picture, int timeoutMs) {
    return connection.startMedia(command, [&] { return receive(connection, picture, timeoutMs); });
}

int PictureReceiver::askAndHear(DeviceConnection& connection, const std::string& command, AVData& picture,
                                int timeoutMs) {
    CommandHead asked;
    asked.read(command);
    int result = 0;
    const auto take = [&](const std::string& answer) {  // before anybody else asks over the connection
        ResponseCommand response;
        result = response.read(answer);
        if (result == 0) result = response.resultOf(asked.commandId);
        if (result == 0) result = receive(connection, picture, timeoutMs);
        return NextStep{};
    };
    const int failure = connection.exchange(command, take, timeoutMs);
    return failure != 0 ? failure : result;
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
