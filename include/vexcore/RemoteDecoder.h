#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;

/// Shows frames in a window of a decoder. It never waits for the decoder: what finds no room is dropped. One thread
/// decodes at a time; any may close it. A copy has the same settings and is closed.
class VEXCORE_API RemoteDecoder {
public:
    RemoteDecoder();
    RemoteDecoder(const DeviceInfoEx& device, int windowId);
    ~RemoteDecoder();
    RemoteDecoder(const RemoteDecoder& other);
    RemoteDecoder& operator=(const RemoteDecoder& other);

    void setDeviceInfo(const DeviceInfoEx& device);
    void setWindowID(int windowId);

    /// -8 (InvalidParameter) without a window, -505 (Busy) when it is open.
    int open();
    void close();

    /// 0, or 1 when the decoder goes on after a pause and needs a key frame; -3 (InvalidHandle) when it isn't open, -1
    /// when its connection has ended.
    int decode(AVFrameData& frame);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
