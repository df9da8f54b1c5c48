#pragma once

#include <cstdint>

#include "vexcore/media/FrameInfoHead.h"

namespace vexcore {

class AVData;

/// Gives the frames of a recorded stream times in microseconds that always rise, and the numbers, sizes and rates that
/// the heads of the key frames tell.
class FrameClock {
public:
    /// Gaps in the stream's own clock: closed for whoever watches, kept for whoever looks for a time.
    enum class Gaps { Closed, Kept };

    /// The frame comes with the stream's time in 90 kHz ticks. False before the first key frame that has a head, since
    /// nothing tells what the time is.
    bool apply(AVData& frame, Gaps gaps);

    /// The head of the last key frame, with the number of the last video frame.
    const FrameInfoHead& head() const { return head_; }

private:
    FrameInfoHead head_;
    bool started_ = false;
    std::int64_t last_ = 0;      // what the frame before got
    std::int64_t previous_ = 0;  // the stream's time of the video frame before
};

}  // namespace vexcore
