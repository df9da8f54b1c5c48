#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/net/StreamTransfer.h"

namespace vexcore {

/// The 24 bytes before every command, in datagrams and on connections alike.
struct UdpCommandHead {
    static constexpr std::size_t length = 24;

    std::uint8_t protocolByte = 1;
    std::uint32_t sequence = 1;
    std::uint32_t ack = 1;
    bool isCompressed = false;
    std::uint8_t otherFlags = 0;  ///< bits 1 to 7 of the flags, as they came
    std::uint32_t extraValue = 0;
    std::uint16_t channelId = 0;  ///< the session id, or the number of a data channel
    std::uint32_t bodyLength = 0;

    std::string write() const;
    /// False for bytes that are no such head.
    bool read(std::string_view bytes);
};

/// Tells a connection where the commands on it end.
extern const quenor::Framing commandFraming;

}  // namespace vexcore
