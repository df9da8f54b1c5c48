#pragma once

#include <cstdint>
#include <cstdlib>

#include "vexcore/AVData.h"
#include "vexcore/storage/RecordDirectories.h"

namespace vexcore {

/// The times by which a camera's frames are filed. Where its clock is far off they follow the recorder's, but at the
/// pace at which the camera took the pictures.
class FilingClock {
public:
    explicit FilingClock(const RecordDirectories& directories) : directories_(directories) {}

    std::int64_t timeOf(const AVData& frame) {
        const std::int64_t time = frame.getTimeStamp();
        if (!frame.isKeyFrame()) return time + ahead_;
        const std::int64_t filed = directories_.filingTime(time);
        if (filed == time || std::abs(time + ahead_ - filed) > MostDrift) ahead_ = filed - time;
        return time + ahead_;
    }

private:
    static constexpr std::int64_t MostDrift = 5'000'000;

    const RecordDirectories& directories_;
    std::int64_t ahead_ = 0;
};

}  // namespace vexcore
