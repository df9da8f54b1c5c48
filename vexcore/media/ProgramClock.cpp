#include "vexcore/media/ProgramClock.h"

#include <algorithm>

#include "platform/TimeUnits.h"
#include "vexcore/AVData.h"

namespace vexcore {

std::int64_t ProgramClock::timeOf(const AVData& frame) {
    const std::int64_t time = frame.getTimeStamp(), before = position_;
    const std::int64_t usual = quenor::Second / (frame.getFrameRate() > 0 ? frame.getFrameRate() : 25);
    std::int64_t step = 0;
    if (previous_ && (__builtin_sub_overflow(time, *previous_, &step) || step > quenor::MicrosecondsPerDay)) {
        step = usual;  // the clock was set
    }
    previous_ = time;
    position_ += std::max(step, -quenor::MicrosecondsPerDay);
    if (!frame.isVideo()) {
        position_ = std::max(position_, lastSound_);
        return lastSound_ = std::max(lastSound_, before);
    }
    // What comes after a step back follows the last picture.
    if (position_ < lastVideo_) position_ = lastVideo_ + usual;
    return lastVideo_ = position_;
}

}  // namespace vexcore
