#pragma once

#include <cstdint>
#include <optional>

#include "vexcore/media/Bytes.h"

namespace vexcore {

/// What opens a packet of an elementary stream, in transport and in program streams alike.
struct PesHeader {
    std::uint8_t streamId = 0;
    std::size_t packetLength = 0;  ///< what is announced to follow the first six bytes; 0 says nothing
    std::size_t length = 0;        ///< of the head itself; the elementary stream goes on behind it
    std::optional<std::uint64_t> presentation;
    std::optional<std::uint64_t> decoding;
    Bytes privateData;  ///< none or 16 bytes

    bool isVideo() const { return (streamId & 0xF0) == 0xE0; }
    bool isAudio() const { return (streamId & 0xE0) == 0xC0; }

    /// False when the bytes don't begin with one that is whole.
    static bool parse(Bytes bytes, PesHeader& header);
    /// Reads the headers of MPEG-1, which only program streams have.
    static bool parseMpeg1(Bytes bytes, PesHeader& header);
    static bool isStart(Bytes bytes) { return bytes.size() >= 4 && bytes[0] == 0 && bytes[1] == 0 && bytes[2] == 1; }
};

/// Times count 90,000 ticks a second in 33 bits; a time in a packet takes five bytes, the first of which begins with a
/// mark.
inline constexpr std::uint64_t TimeMask = (std::uint64_t{1} << 33) - 1;
std::uint64_t readPesTime(const std::uint8_t* bytes);
void writePesTime(std::uint8_t* bytes, unsigned mark, std::uint64_t time);

inline std::int64_t ticksToMicroseconds(std::int64_t ticks) { return ticks * 100 / 9; }

}  // namespace vexcore
