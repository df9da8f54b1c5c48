#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;

/// What a device hears through its microphone, live. Each read waits half a second at most and gives -213
/// (NothingReceived) when there was nothing to hand out: read again. Any other code ends the stream.
///
/// One thread reads at a time; any may close it, and whoever reads then gets -503 (NotOpen). The reads whose names end
/// in Ex lend their bytes, until the next read; the others copy them into the frame's own buffer and give -2 (NoRoom)
/// when it is too small.
class VEXCORE_API RemoteMicrophone2 {
public:
    RemoteMicrophone2();
    /// The encode type is a value of EncoderType::ES_STREAM_TYPE.
    RemoteMicrophone2(const DeviceInfoEx& device, int cameraId, int encodeType);
    ~RemoteMicrophone2();
    RemoteMicrophone2(const RemoteMicrophone2&) = delete;
    RemoteMicrophone2& operator=(const RemoteMicrophone2&) = delete;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfoEx& device);
    void setCameraID(int cameraId);
    void setEncodeType(int encodeType);
    /// Makes no difference: it is TCP.
    void setTransferProtocol(int /*protocol*/) {}

    /// -8 (InvalidParameter) without a camera, -505 (Busy) when it is open.
    int open();
    void close();

    int read(AVFrameData& frame);
    int readEx(AVFrameData& frame);
    /// As read(), as a piece of a transport stream.
    int readTS(AVFrameData& frame);
    int readTSEx(AVFrameData& frame);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
