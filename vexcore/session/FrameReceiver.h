#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

class DeviceConnection;

/// Receives until `next` takes something out of the reader or fails: its result, or -213 when nothing was whole in
/// time. What has come is kept.
int receiveNext(DeviceConnection& connection, MediaPacketReader& packets, const std::function<int()>& next,
                int timeoutMs);

/// The next frame of a connection that carries media; its bytes are the reader's.
int receiveFrame(DeviceConnection& connection, MediaPacketReader& packets, AVData& frame, int timeoutMs);

/// The code of a refusal that came in place of media; 0 for anything else.
int refusalIn(std::string_view bytes);

/// Pictures that a device takes when it is asked. Each is valid until the next one. The code of a device that refuses
/// is the result.
class PictureReceiver {
public:
    /// Sends a command that a picture answers. One that came in part only comes whole when it is asked for again.
    int ask(DeviceConnection& connection, const std::string& command, AVData& picture, int timeoutMs);
    /// A picture that was announced.
    int receive(DeviceConnection& connection, AVData& picture, int timeoutMs);

private:
    int receiveNow(DeviceConnection& connection, AVData& picture, int timeoutMs);

    static constexpr std::size_t firstRoom = 1 << 16;
    MediaPacketReader packets_{firstRoom};
    std::string owed_;  // the command whose picture isn't whole
};

}  // namespace vexcore
