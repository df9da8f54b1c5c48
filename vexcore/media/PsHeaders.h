#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "vexcore/media/Bytes.h"
#include "vexcore/media/PsStreamFormat.h"

namespace vexcore {

/// A frame for a program stream. Times count 27,000,000 ticks a second.
struct PsFrame {
    Bytes payload;
    bool key = false;       ///< decoding can begin here
    std::uint64_t pts = 0;  ///< when to show it
    std::uint64_t dts = 0;  ///< when to decode it
    std::int64_t time = 0;  ///< the camera's, in microseconds; with the rates it goes along as private data
    std::int32_t bitRate = 0;
    std::uint8_t frameRate = 0;
};

// The headers of program streams. Those of MPEG-1 differ in the first and the last.

std::string writePackHeader(bool mpeg2, std::uint64_t ticks, std::uint32_t rate);
std::string writeSystemHeader(const std::vector<PsStreamFormat>& streams, std::uint32_t rate);
/// Announces what the streams hold.
std::string writeStreamMap(const std::vector<PsStreamFormat>& streams, unsigned version);
/// What comes before a piece of a frame. The first one tells times and rates.
std::string writePacketHeader(bool mpeg2, const PsStreamFormat& stream, const PsFrame& frame, bool first,
                              std::size_t payload);

}  // namespace vexcore
