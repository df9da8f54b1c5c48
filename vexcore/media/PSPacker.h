#pragma once

#include "vexcore/media/ProgramClock.h"
#include "vexcore/media/PsMultiplexer.h"

namespace vexcore {

class AVData;

/// Packs H.264 video and G.711 sound into a program stream. Video begins with the first key frame.
class PSPacker {
public:
    static constexpr std::size_t LongestPayload = PsMultiplexer::LongestPayload;

    PSPacker();

    /// Writes the frame, whose time is microseconds, and adds to written how many bytes it took. 0, also for a frame
    /// that is passed over; -4 without memory to write to; -2 when it holds less than the frame takes, nothing is then
    /// written.
    int pack(const AVData& frame, char* out, int outCapacity, int& written);

private:
    PsMultiplexer multiplexer_;
    int videoStream_;
    int soundStream_;
    ProgramClock clock_;
    bool videoStarted_ = false;
};

}  // namespace vexcore
