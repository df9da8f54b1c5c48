#pragma once

#include <cstdint>
#include <string>

#include "vexcore/media/Bytes.h"

namespace quenor {
class Buffer;
}

namespace vexcore {

class AVDescription;

/// What describes a frame on a media connection over TCP, behind the head of its packet.
struct AVFrameInfoHead {
    static constexpr std::size_t Length = 50;

    std::uint32_t sequenceId = 0;
    std::int64_t timeStamp = 0;
    std::uint8_t videoSystem = 0;
    std::uint8_t streamId = 0;
    std::uint16_t imageHeight = 0;
    std::uint16_t imageWidth = 0;
    std::uint8_t streamFormat = 0;
    std::uint8_t esStreamType = 0;
    std::uint8_t encoderType = 0;
    std::uint16_t bitRate = 0;
    std::uint8_t frameRate = 0;
    std::uint8_t frameType = 0;
    std::uint8_t timeZone = 0;
    std::uint8_t daylightSavingTime = 0;
    std::uint32_t dataLength = 0;
    std::string deviceId;  ///< its first ten characters

    AVFrameInfoHead() = default;
    AVFrameInfoHead(const AVDescription& frame, std::uint32_t length);
    void describe(AVDescription& frame) const;

    /// False without room for all of it.
    bool write(quenor::Buffer& out) const;
    bool read(Bytes bytes);
};

}  // namespace vexcore
