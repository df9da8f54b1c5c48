#pragma once

#include <cstdint>

#include "vexcore/media/Bytes.h"

namespace vexcore {

class AVDescription;
class AVStreamDescription;

/// What travels beside each key frame in a transport stream, so that a recording tells its times, numbers and sizes
/// without being decoded.
struct FrameInfoHead {
    static constexpr std::size_t Length = 28;

    std::uint16_t headFlag = 0;
    std::uint32_t sequenceId = 0;
    std::uint8_t imageFormatId = 0;
    std::uint16_t imageHeight = 0;
    std::uint16_t imageWidth = 0;
    std::uint8_t frameRate = 0;
    std::uint16_t bitRate = 0;
    std::uint8_t reserved1 = 0;
    std::uint8_t reserved2 = 0;
    std::uint8_t reserved3 = 0;
    std::uint8_t reserved4 = 0;
    std::int64_t timeStamp = 0;  ///< in microseconds or in 90 kHz ticks, as the writer had it

    /// Numbers, size and rates of the frame that it belongs to, or of one that follows.
    void describe(AVDescription& frame) const;
    /// The time in microseconds: one that lies before 1990 counts ticks. 0 when there is none.
    std::int64_t getTime() const;
    void setTime(std::int64_t microseconds);
};

void writeFrameInfoHead(const FrameInfoHead& info, char* buffer);
void readFrameInfoHead(const unsigned char* buffer, FrameInfoHead& info);
/// False for private data that hold none.
bool readFrameInfoHead(Bytes privateData, FrameInfoHead& info);

/// Writes the head of a key frame into the buffer and makes it the frame's private data. Any other frame gets none.
/// The buffer must outlive the frame's packing.
void attachFrameInfoHead(AVStreamDescription& frame, char (&buffer)[FrameInfoHead::Length]);

}  // namespace vexcore
