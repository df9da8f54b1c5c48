#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/tagAVFrameData.h"

namespace vexcore {

/// Takes the frames out of a transport stream that this kit packed, whatever the size of its pieces, and hands them to
/// a callback on a thread of its own. What comes before the first key frame is dropped.
class VEXCORE_API TSUnpackager {
public:
    TSUnpackager();
    ~TSUnpackager();
    TSUnpackager(const TSUnpackager&) = delete;
    TSUnpackager& operator=(const TSUnpackager&) = delete;

    /// False inside the callback, which must not delete the unpackager either.
    bool start();
    /// The callback isn't called any more afterwards, unless it is itself what calls this.
    void stop();
    /// Copies the data. -13 (QueueFull) when too much waits already: the same data can be given again later.
    int inputTSData(const char* data, unsigned int length);
    void setUnpackageCallBack(long value, VEXC_STRUCT::UnpackageCallBack callback, void* user);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
