#pragma once

#include <cstdint>
#include <optional>

#include "vexcore/media/Bytes.h"

namespace vexcore {

class AVData;

/// Packs H.264 video and G.711 sound into a program stream. Video begins with the first key frame.
class PSPacker {
public:
    static constexpr std::size_t LongestPayload = 65500;  ///< of one packet; a shorter one ends the frame

    /// Writes the frame, whose time is microseconds, and adds to written how many bytes it took. 0, also for a frame
    /// that is passed over; -4 without memory to write to; -2 when it holds less than the frame takes, nothing is then
    /// written.
    int pack(const AVData& frame, char* out, int outCapacity, int& written);

private:
    struct Clock {
        std::int64_t first = 0;
        std::int64_t previous = 0;
    };

    void measure(std::uint64_t ticks, std::size_t length);

    std::optional<Clock> clock_;
    bool videoStarted_ = false;

    // the rate of the stream, measured anew each second
    std::uint32_t rateBound_ = 32250;
    std::uint64_t windowStart_ = 0;
    std::uint64_t windowBytes_ = 0;
};

}  // namespace vexcore
