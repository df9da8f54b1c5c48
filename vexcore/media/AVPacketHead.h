#pragma once

#include <cstdint>

#include "vexcore/media/Bytes.h"

namespace quenor {
class Buffer;
}

namespace vexcore {

/// What opens every packet on a media connection over TCP.
struct AVPacketHead {
    static constexpr std::size_t Length = 20;
    static constexpr std::uint8_t Mark = 255;

    std::uint8_t mark = Mark;
    std::uint8_t version = 1;
    std::uint16_t reservedWord = 0;
    std::uint32_t packetNumber = 0;
    std::uint8_t channel = 0;
    std::uint32_t reservedValue = 0;
    std::uint16_t reservedBytes = 0;
    std::uint8_t streamFormat = 0;
    std::uint32_t length = 0;  ///< of what follows

    /// 0, or Result::CannotMakePacket when the buffer has no room.
    int write(quenor::Buffer& out) const;
    /// 0, Result::NullPointer without bytes, Result::DamagedHead with too few of them.
    int read(Bytes bytes);
    int read(const quenor::Buffer& in);
};

}  // namespace vexcore
