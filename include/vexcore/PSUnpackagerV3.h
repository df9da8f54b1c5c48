#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/tagAVFrameData.h"

namespace vexcore {

/// A PSUnpackagerV2 without a thread: data are read as they are given. A frame of a stream that others packed comes out
/// when the next one begins, so their last one never does.
class VEXCORE_API PSUnpackagerV3 {
public:
    PSUnpackagerV3();
    ~PSUnpackagerV3();
    PSUnpackagerV3(const PSUnpackagerV3&) = delete;
    PSUnpackagerV3& operator=(const PSUnpackagerV3&) = delete;

    bool start();
    void stop();
    /// Always 0, also when no frame was complete.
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
