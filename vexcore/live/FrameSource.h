#pragma once

#include "vexcore/AVData.h"

namespace vexcore {

/// A stream whose frames one thread reads.
class FrameSource {
public:
    virtual ~FrameSource() = default;

    /// The next frame, which is valid until the next read. Result::NothingReceived when there is none in time; what has
    /// come of it is kept. With noWait only what has arrived counts, and without allowReceive too, only what was taken
    /// from the socket before, unless more was waiting there.
    virtual int read(AVData& frame, bool noWait, bool allowReceive, int timeoutMs) = 0;
};

}  // namespace vexcore
