#pragma once

#include <string_view>

#include "vexcore/media/ProgramClock.h"
#include "vexcore/media/PsMultiplexer.h"

namespace vexcore {

class AVData;

/// Packs the pictures and the sound of a camera into a program stream. Pictures begin with the first key frame.
class PSPacker {
public:
    static constexpr std::size_t LongestPayload = PsMultiplexer::LongestPayload;

    PSPacker() { announce(); }

    /// Writes the frame, whose time is microseconds, and adds to written how many bytes it took. 0, also for a frame
    /// that is passed over, as sound is that program streams have no place for; Result::WrongEnvironment for such a
    /// picture; Result::NullPointer without memory to write to; Result::NoRoom when it holds less than the frame takes,
    /// nothing is then written.
    int pack(const AVData& frame, char* out, int outCapacity, int& written);

private:
    bool follow(const AVData& frame);
    void announce();

    PsMultiplexer multiplexer_;
    std::string_view pictures_ = "h264", sound_ = "G711";  // how they are coded
    ProgramClock clock_;
    bool videoStarted_ = false;
};

}  // namespace vexcore
