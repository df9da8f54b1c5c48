#pragma once

#include <memory>
#include <vector>

#include "vexcore/live/ChunkUnpacker.h"
#include "vexcore/live/FrameSource.h"
#include "vexcore/live/TSFramePacker.h"
#include "vexcore/media/KeyFrameGate.h"
#include "vexcore/media/PSPacker.h"

namespace vexcore {

class AVFrameData;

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
    explicit StreamReader(Begin begin = Begin::withKeyFrame) : begin_(begin), gate_(begin == Begin::anywhere) {}

    /// Keeps back what can't be decoded, up to the next key frame.
    void awaitKeyFrame() { gate_.close(); }

    int readFrame(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way);
    int readTS(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way);
    int readPS(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way);

    // For whoever looks at the frames before he hands them out.

    /// The next frame as it came, but taken out of a transport stream that isn't wanted.
    int next(const std::shared_ptr<FrameSource>& stream, int wantedFormat, const Way& way, AVData& frame);
    /// Whether the camera sends a transport stream, and frames were taken out of it.
    bool takesApart() const { return unpacker_.hasBegun(); }
    /// False for a frame that nobody could decode.
    bool lets(AVData& frame);
    /// Result::NoRoom when the frame's own buffer is too small. A key frame is lost then, and what builds on it too.
    int give(const AVData& frame, AVFrameData& out, const Way& way);

private:
    int packPS(AVData& frame);

    const Begin begin_;
    KeyFrameGate gate_;
    std::shared_ptr<FrameSource> lender_;  // of the bytes that were handed out last

    ChunkUnpacker unpacker_;
    TSFramePacker tsPacker_;
    PSPacker psPacker_;
    std::vector<unsigned char> packed_;
};

}  // namespace vexcore
