#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;
class RecordInfo;
class TimeStruct;

/// A recording on a device, played frame by frame in both directions. Results are 0 or a negative code: -4
/// (NullPointer) when it isn't open, -107 (EndOfFile) when there is no such frame, -2 (NoRoom) when the frame's own
/// buffer is too small for it (recallRead() then goes back). Each frame carries the camera of the recording. Any thread
/// may call, and close ends what others wait for.
class VEXCORE_API RemoteVideoFileV2 {
public:
    RemoteVideoFileV2();
    explicit RemoteVideoFileV2(const DeviceInfoEx& device);
    ~RemoteVideoFileV2();
    RemoteVideoFileV2(const RemoteVideoFileV2&) = delete;
    RemoteVideoFileV2& operator=(const RemoteVideoFileV2&) = delete;

    /// Counts from the next open on.
    void setDeviceInfo(const DeviceInfoEx& device);

    /// What was recorded at that time; closes the one before. With the flag off the device is asked in the protocol's
    /// second version.
    int open(const RecordInfo& record, bool flag);
    int close();

    int readNextFrame(AVFrameData& frame);
    int readNextVideoFrame(AVFrameData& frame);
    int readNextIFrame(AVFrameData& frame);
    int prevFrame(AVFrameData& frame);
    int readPreviousVideoIFrame(AVFrameData& frame, bool includeCurrent);
    /// The last key frame before a time.
    int locatePreIFrame(const TimeStruct& time, AVFrameData& frame);
    /// The last key frame until a time, or the next one where nothing was recorded then.
    int locateFrame(const TimeStruct& time, AVFrameData& frame);
    /// Goes back to where the last call began. False when it can't.
    bool recallRead();

    // Frames as pieces of a transport stream. -6 (WrongEnvironment) for a picture that it can't hold; so for the next
    // ones.
    int readNextFrameTS(AVFrameData& frame);
    int readNextVideoFrameTS(AVFrameData& frame);
    int readPreviousVideoIFrameTS(AVFrameData& frame);
    int locateFrameTS(const TimeStruct& time, AVFrameData& frame);

    // Frames as pieces of a program stream
    int readNextFramePS(AVFrameData& frame);
    int readNextVideoFramePS(AVFrameData& frame);
    int readPreviousVideoIFramePS(AVFrameData& frame);
    int locateFramePS(const TimeStruct& time, AVFrameData& frame);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
