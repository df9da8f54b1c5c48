#pragma once

#include "vexcore/recording/TSFrameQueue.h"

namespace vexcore {

/// Notices when the queue of a camera that is recorded has no room for two key frames in a row: the disk is too slow
/// then, or gone. For the one thread that fills the queue.
class TSFrameQueueAlarm {
public:
    /// Gets what the queue said of each frame. Whether an alarm is due.
    bool check(const AVDescription& frame, int result) {
        if (frame.isVideo() && result == TSFrameQueue::Taken) hasRefused_ = false;
        if (!frame.isKeyFrame() || result != TSFrameQueue::NoRoom) return false;
        hasRefused_ = !hasRefused_;
        return !hasRefused_;
    }

private:
    bool hasRefused_ = false;
};

}  // namespace vexcore
