#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/tagAVFrameData.h"

namespace vexcore {

/// A PSUnpackager whose frames wait until they are asked for. A frame of a stream that others packed comes out when the
/// next one begins, so their last one never does.
class VEXCORE_API PSUnpackagerV2 {
public:
    PSUnpackagerV2();
    ~PSUnpackagerV2();
    PSUnpackagerV2(const PSUnpackagerV2&) = delete;
    PSUnpackagerV2& operator=(const PSUnpackagerV2&) = delete;

    bool start();
    void stop();
    /// Copies the data. -13 (QueueFull) when too much waits already, of data or of frames.
    int inputPSData(const char* data, unsigned int length);
    void setFrameDataFormat(int format);
    void setUseDateFlag(bool use);

    /// The oldest frame: its bytes go to where frame->Data points. -14 (QueueEmpty) when none waits, -4 (NullPointer)
    /// when Data is null, -2 (NoRoom) when frame->FrameBufLen says that there is too little room.
    int getNextAVFrameData(VEXC_STRUCT::tagAVFrameData* frame);
    void insertOneFrame(VEXC_STRUCT::tagAVFrameData* frame);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
