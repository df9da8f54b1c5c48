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
    /// The same where the device says first whether it can.
    int askAndHear(DeviceConnection& connection, const std::string& command, AVData& picture, int timeoutMs);
    /// A picture that was asked for, while the connection is the caller's alone.
    int receive(DeviceConnection& connection, AVData& picture, int timeoutMs);

private:
    static constexpr std::size_t firstRoom = 1 << 16;
    MediaPacketReader packets_{firstRoom};
};

}  // namespace vexcore
