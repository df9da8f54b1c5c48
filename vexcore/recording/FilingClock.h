#pragma once

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/AVDescription.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// The times by which a camera's frames are filed. Where its clock is far off they follow the recorder's, but at the
/// pace at which the camera took the pictures. Where its clock is set they follow with the next key picture, as
/// only that can be filed anew.
class FilingClock {
public:
    explicit FilingClock(const RecordDirectories& directories) : directories_(directories) {}

    std::int64_t timeOf(const AVDescription& frame) {
        const std::int64_t time = frame.getTimeStamp();
        if (!frame.isVideo()) return time + ahead_;
        const bool isNext = frame.getSequenceId() == std::exchange(number_, frame.getSequenceId()) + 1;
        const std::int64_t step = time + ahead_ - last_;
        if (frame.isKeyFrame()) {
            const std::int64_t filed = filingTime(time);
            if (filed == time || std::abs(time + ahead_ - filed) > MostDrift) ahead_ = filed - time;
        } else if (step < 0 || (isNext && step > MostDrift)) {
            ahead_ += Picture - step;
        }
        return last_ = time + ahead_;
    }

    /// Whether a time that a camera shows now is one that comes again when clocks go back. Most cameras don't say it.
    static bool isSummerTime(std::int64_t time) {
        constexpr std::int64_t Hour = quenor::MicrosecondsPerHour;
        const std::int64_t ahead = time - quenor::Clock::localWall();
        // In spring and autumn one of the two clocks changes some seconds before the other one, and a picture takes a
        // while: that makes an hour, too.
        const auto hours = std::lround(static_cast<double>(ahead) / Hour);
        return quenor::Clock::isSummerTime(std::abs(hours) == 1 ? ahead - hours * Hour : ahead);
    }

private:
    /// The camera's, unless that is more than a day off. A recorder whose own clock lies before what it has recorded
    /// believes a camera that is ahead of it: one that is behind is wrong in any case, and somebody may have recorded
    /// with a clock far ahead.
    std::int64_t filingTime(std::int64_t cameraTime) const {
        constexpr std::int64_t Day = quenor::MicrosecondsPerDay;
        const std::int64_t now = quenor::Clock::localWall();
        const bool isNear = std::abs(cameraTime - now) <= Day;
        const bool isBehind = now < directories_.newestDay() * quenor::Second - Day;
        return isNear || (isBehind && cameraTime > now) ? cameraTime : now;
    }

    static constexpr std::int64_t MostDrift = 5 * quenor::Second, Picture = 40'000;

    const RecordDirectories& directories_;
    std::int64_t ahead_ = 0;
    std::int64_t last_ = 0;     // where the last picture was filed
    std::uint32_t number_ = 0;  // its own
};

}  // namespace vexcore
