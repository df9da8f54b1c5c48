#pragma once

#include <deque>
#include <mutex>
#include <string>

#include "vexcore/tagAVFrameData.h"

namespace vexcore {

/// Frames, bytes and all, that wait until an application asks for them.
class FrameQueue {
public:
    void insert(const VEXC_STRUCT::tagAVFrameData& frame);
    /// Copies the oldest frame into the caller's record and the bytes to where its Data points. Result::QueueEmpty when
    /// none waits, Result::NullPointer without Data, Result::NoRoom when the room is known to be too small; the frame
    /// then waits on.
    int next(VEXC_STRUCT::tagAVFrameData* frame);
    void clear();
    std::size_t size();

private:
    struct Entry {
        VEXC_STRUCT::tagAVFrameData frame;
        std::string bytes;
    };

    std::mutex mutex_;
    std::deque<Entry> frames_;
};

}  // namespace vexcore
