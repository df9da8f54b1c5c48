#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "vexcore/protocol/UdpCommandHead.h"

namespace vexcore {

/// A command that came alone, in a datagram. Some senders leave out the 24 bytes before it.
struct CommandDatagram {
    std::optional<UdpCommandHead> head;
    std::string command;

    /// Nothing for bytes that are no whole command with its 76 bytes. Anybody may have sent them.
    static std::optional<CommandDatagram> read(std::string_view datagram);
    /// With the 24 bytes, as devices take it.
    static std::string write(std::string_view command, UdpCommandHead head = {});
};

}  // namespace vexcore
