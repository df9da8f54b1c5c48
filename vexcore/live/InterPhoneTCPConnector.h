#pragma once

#include <cstdint>
#include <string>

#include "vexcore/AVData.h"
#include "vexcore/live/DataChannel.h"

namespace vexcore {

/// What a device's loudspeaker plays, for RemoteAudioPlayer2. It is opened once.
class InterPhoneTCPConnector {
public:
    InterPhoneTCPConnector(const DeviceInfoEx& device, int encodeType);

    int open();
    void close() { channel_.close(); }
    /// A frame for which there is no room on the connection is passed over; Result::CannotSend when that happens too
    /// often.
    int write(const AVData& frame);

private:
    DataChannel channel_;
    const int encodeType_;
    std::uint32_t sent_ = 0;
    std::string unsent_;  // of the frame before
    int timeouts_ = 0;
};

}  // namespace vexcore
