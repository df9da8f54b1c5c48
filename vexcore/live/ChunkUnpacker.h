#pragma once

#include <memory>
#include <optional>

#include "vexcore/AVData.h"
#include "vexcore/MPEG_TS_Unpackager.h"
#include "vexcore/media/Bytes.h"
#include "vexcore/media/FrameInfoHead.h"

namespace vexcore {

/// Takes single frames out of the pieces of a transport stream that a camera sends.
class ChunkUnpacker {
public:
    /// The chunk's bytes must stay until it is empty.
    void take(const AVData& chunk);
    bool isEmpty() const { return rest_.empty(); }
    /// Whether the stream is one that has to be taken apart.
    bool hasBegun() const { return unpackager_ != nullptr; }
    /// The next frame, or Result::NothingReceived. A frame ends where the next one begins, so it mostly comes out with
    /// the chunk behind its own.
    int next(AVData& frame);
    /// Drops the chunk; with isNewStream, the frame under way too.
    void clear(bool isNewStream);

private:
    void takeHead(const AVData& found, AVData& frame);

    std::unique_ptr<MPEG_TS::MPEG_TS_Unpackager> unpackager_;
    AVData chunk_;
    Bytes rest_;                         // of the chunk
    AVData begun_;                       // describes the frame that isn't whole yet
    std::optional<FrameInfoHead> head_;  // of the last key picture, with the number of the last picture
};

}  // namespace vexcore
