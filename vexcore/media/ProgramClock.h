#pragma once

#include <cstdint>
#include <optional>

namespace vexcore {

class AVData;

/// Gives the frames of a program stream times that begin at 0 and never fall, also when the camera's clock is set back.
class ProgramClock {
public:
    /// In microseconds. Sound gets the time of the frame before it.
    std::int64_t timeOf(const AVData& frame);

private:
    std::optional<std::int64_t> previous_;  // what the camera gave the frame before
    std::int64_t position_ = 0;             // of the frame before in the stream
    std::int64_t lastVideo_ = 0;
    std::int64_t lastSound_ = 0;
};

}  // namespace vexcore
