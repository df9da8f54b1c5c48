/*
 * Replaces the stream time of each frame by a running time in microseconds. Key frames with a head
 * set it, other video frames advance it by their step, and sound repeats the last one.
 */
#include "vexcore/media/FrameClock.h"

#include "platform/TimeUnits.h"
#include "vexcore/AVData.h"
#include "vexcore/media/PesHeader.h"

namespace vexcore {

bool FrameClock::apply(AVData& frame, Gaps gaps) {
    constexpr std::int64_t LongestStep = 3 * quenor::Second;
    const std::int64_t streamTime = ticksToMicroseconds(frame.getTimeStamp());
    std::int64_t time = last_;
    if (frame.isKeyFrame() && readFrameInfoHead(bytesOf(frame.getPrivateData(), frame.getPrivateDataLen()), head_)) {
        started_ = true;
        time = head_.getTime() == 0 ? streamTime : head_.getTime();
    } else if (frame.isVideo()) {
        ++head_.sequenceId;
        std::int64_t step = streamTime - previous_;
        if (gaps == Gaps::Closed && (step > LongestStep || step <= 0)) {
            // Without a rate this is 1,000,000 / 25 = 40,000 microseconds.
            step = quenor::Second / (head_.frameRate == 0 ? 25 : head_.frameRate);
        }
        time += step;
    }
    if (frame.isVideo()) {
        head_.describe(frame);
        previous_ = streamTime;
    }
    // A head may tell an earlier time than was already given; the clock then goes on by one
    // microsecond.
    if (time < last_) time = last_ + 1;
    last_ = time;
    frame.setTimeStamp(time);
    return started_;
}

}  // namespace vexcore
