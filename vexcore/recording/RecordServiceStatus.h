#pragma once

#include <string>

namespace vexcore {

/// What a camera's recording tells of itself: the more steps, the more it has done.
struct RecordServiceStatus {
    static constexpr int NoData = -14;  // nothing waits for a disk

    std::string deviceId;
    int cameraId = 0;
    int state = 0;
    int steps = 0;
};

}  // namespace vexcore
