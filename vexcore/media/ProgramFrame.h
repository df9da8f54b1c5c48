#pragma once

#include <cstdint>

#include "vexcore/media/Bytes.h"
#include "vexcore/media/PsStreamFormat.h"

namespace vexcore {

class AVData;

/// A frame as it came out of a program stream. Its bytes are valid until the next read.
struct ProgramFrame {
    PsStreamFormat stream;
    bool key = false;       ///< headers that describe the streams came before it
    std::int64_t time = 0;  ///< microseconds; 0 when nothing tells it
    std::uint32_t bitRate = 0;
    std::uint8_t frameRate = 0;
    std::uint64_t begin = 0;  ///< the input byte where it begins, with all that was written for it
    Bytes bytes;
    Bytes packets;  ///< the same as it stood in the input; none when the frame before had its packet already

    /// Writes it into a frame record, which borrows the bytes. The encoder type is None for what the kit has no number
    /// for.
    void describe(AVData& out) const;
};

}  // namespace vexcore
