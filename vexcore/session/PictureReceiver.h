#pragma once

#include <string>

#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {

class DeviceConnection;

/// Pictures that a device takes when it is asked. Each is valid until the next one. The code of a device that refuses
/// is the result.
class PictureReceiver {
public:
    /// Sends a command that a picture answers.
    int ask(DeviceConnection& connection, const std::string& command, AVData& picture, int timeoutMs);
    /// A picture that was announced.
    int receive(DeviceConnection& connection, AVData& picture, int timeoutMs);

private:
    static constexpr std::size_t firstRoom = 1 << 16;
    MediaPacketReader packets_{firstRoom};
};

}  // namespace vexcore
