#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/tagAVFrameData.h"

namespace vexcore {

/// Takes the frames out of a program stream, whatever the size of its pieces, and hands them to a callback on a thread
/// of its own. A frame of a stream that others packed comes out when the next one begins, so their last one never does.
class VEXCORE_API PSUnpackager {
public:
    PSUnpackager();
    ~PSUnpackager();
    PSUnpackager(const PSUnpackager&) = delete;
    PSUnpackager& operator=(const PSUnpackager&) = delete;

    /// False inside the callback, which must not delete the unpackager either.
    bool start();
    /// The callback isn't called any more afterwards, unless it is itself what calls this.
    void stop();
    /// Copies the data. -13 (QueueFull) when too much waits already: the same data can be given again later.
    int inputPSData(const char* data, unsigned int length);
    void setUnpackageCallBack(long value, VEXC_STRUCT::UnpackageCallBack callback, void* user);

    /// 1: frames are elementary streams; 4: they stay as they are packed.
    void setFrameDataFormat(int format);
    /// False: frames have a length and no data.
    void setUseDateFlag(bool use);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
