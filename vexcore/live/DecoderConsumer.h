#pragma once

#include <cstdint>
#include <string>

#include "vexcore/IAVConsumer.h"
#include "vexcore/media/KeyFrameGate.h"

namespace vexcore {

class DeviceConnection;

/// Sends frames to a decoder and never waits for it: what finds no room is dropped, up to the next key frame. The
/// decoder says over the same connection what it wants.
class DecoderConsumer : public IAVConsumer {
public:
    explicit DecoderConsumer(DeviceConnection& connection) : connection_(connection) {}

    /// 0, 1 when the decoder has asked to go on after a pause, -1 for good once the connection is of no more use.
    int consume(AVData* frame) override;

private:
    /// What the decoder asks for.
    enum Wish { none = 0, keepAlive = 1, pause = 2, resume = 3, stopPFrames = 4, resumePFrames = 5 };

    Wish hear();
    bool wants(const AVData& frame);
    bool flush();
    int send(const AVData& frame);
    int fail();

    DeviceConnection& connection_;
    bool hasFailed_ = false;
    bool sendsPFrames_ = true;
    std::int64_t pausedSince_ = 0;  ///< microseconds; 0 while it isn't
    KeyFrameGate gate_;
    std::string unsent_;  // of the frame before
    std::uint32_t sent_ = 0;
    int refusals_ = 0;  // in a row, for want of room
};

}  // namespace vexcore
