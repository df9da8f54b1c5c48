#pragma once

#include <string>

#include "vexcore/live/TSAudioChannel.h"
#include "vexcore/live/TSFramePacker.h"

namespace vexcore {

/// What a device's loudspeaker plays, as pieces of a transport stream, for RemoteAudioPlayer. It is opened once; any
/// thread may close it.
class TSAudioTransfer {
public:
    TSAudioTransfer(const DeviceInfoEx& device, TransferProtocol protocol)
        : channel_(device, 0, TSAudioChannel::Way::toDevice, protocol) {}
    virtual ~TSAudioTransfer() = default;

    int open() { return channel_.open(); }
    void close() { channel_.close(); }
    /// One frame or such a piece. What finds no room is passed over; Result::CannotSend once that happens too often.
    virtual int write(AVData& frame) = 0;

protected:
    TSAudioChannel channel_;
    TSFramePacker packer_;
    std::uint32_t sent_ = 0;
};

class TSAudioTCPTransfer : public TSAudioTransfer {
public:
    explicit TSAudioTCPTransfer(const DeviceInfoEx& device) : TSAudioTransfer(device, TransferProtocol::tcp) {}
    int write(AVData& frame) override;

private:
    std::string unsent_;  // of the packet under way
    int refusals_ = 0;    // in a row, for want of room
};

class TSAudioRTPTransfer : public TSAudioTransfer {
public:
    explicit TSAudioRTPTransfer(const DeviceInfoEx& device) : TSAudioTransfer(device, TransferProtocol::rtp) {}
    int write(AVData& frame) override;
};

}  // namespace vexcore
