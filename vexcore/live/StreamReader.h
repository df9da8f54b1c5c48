#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "vexcore/live/ChunkUnpacker.h"
#include "vexcore/live/FrameSource.h"
#include "vexcore/live/TSFramePacker.h"
#include "vexcore/media/PSPacker.h"

namespace vexcore {

class AVFrameData;

/// Gives an application a frame, copied into its own buffer or lent. -2 when that buffer is too small.
int handOut(const AVData& frame, AVFrameData& out, bool copies);

/// Hands out the frames of a stream in the form that is wanted, whatever the camera sends. For one thread; only
/// awaitKeyFrame is for any.
class StreamReader {
public:
    struct Way {
        bool copies = true;  ///< into the frame's own buffer; otherwise the bytes are lent until the next read
        bool noWait = false;
        bool allowReceive = true;
    };

    enum class Begin { withKeyFrame, anywhere };
    explicit StreamReader(Begin begin = Begin::withKeyFrame) : awaitsKeyFrame_(begin == Begin::withKeyFrame) {}

    /// Keeps back what can't be decoded, up to the next key frame.
    void awaitKeyFrame() { awaitsKeyFrame_ = true; }

    int readFrame(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way);
    int readTS(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way);
    int readPS(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way);

private:
    int next(const std::shared_ptr<FrameSource>& stream, int wantedFormat, const Way& way, AVData& frame);
    bool lets(AVData& frame);
    int give(const AVData& frame, AVFrameData& out, const Way& way);
    int packPS(AVData& frame);

    std::atomic<bool> awaitsKeyFrame_;
    std::shared_ptr<FrameSource> lender_;  // of the bytes that were handed out last

    ChunkUnpacker unpacker_;
    TSFramePacker tsPacker_;
    PSPacker psPacker_;
    std::vector<unsigned char> packed_;
};

}  // namespace vexcore
