#pragma once

#include <memory>

#include "platform/Export.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

class AVFrameData;

/// Speaks through a device's loudspeaker. One thread writes at a time; any may close it. A frame has to say what it is:
///
///     RemoteAudioPlayer2 loudspeaker(device, EncoderType::G711A);
///     loudspeaker.open();
///     AVFrameData frame;
///     frame.setStreamFormat(AVFrameData::ElementaryStream);
///     frame.setESStreamType(AVFrameData::Audio);
///     frame.setEncoderType(EncoderType::G711A);
///     frame.setDataEx(bytes, 320);  // 40 ms; the next ones when it is their turn to sound
///     loudspeaker.write(frame);
class VEXCORE_API RemoteAudioPlayer2 {
public:
    RemoteAudioPlayer2();
    /// The encode type is a value of EncoderType::ES_STREAM_TYPE.
    RemoteAudioPlayer2(const DeviceInfoEx& device, int encodeType);
    ~RemoteAudioPlayer2();
    RemoteAudioPlayer2(const RemoteAudioPlayer2&) = delete;
    RemoteAudioPlayer2& operator=(const RemoteAudioPlayer2&) = delete;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfoEx& device);
    void setEncodeType(int encodeType);
    /// Makes no difference: it is TCP.
    void setTransferProtocol(int /*protocol*/) {}

    /// -505 (Busy) when it is open.
    int open();
    void close();

    /// -7 (WrongFormat) for a frame that isn't said to be sound of that encode type. A frame that finds no room on the
    /// connection is passed over, since sound can't wait.
    int write(AVFrameData& frame);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
