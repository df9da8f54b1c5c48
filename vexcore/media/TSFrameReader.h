#pragma once

#include "vexcore/media/FrameClock.h"
#include "vexcore/media/IFrameReader.h"
#include "vexcore/media/TransportReader.h"

namespace vexcore {

/// The frames of a transport stream that this kit recorded. What comes before the first key frame with a head of ours
/// is dropped, so other streams have no frames here.
class TSFrameReader : public IFrameReader {
public:
    /// In pieces whatever their size, for whoever wants each frame once: takes what it uses off the input. The frame's
    /// bytes are valid until the next call.
    bool take(Bytes& input, AVData& frame) { return take(input, frame, FrameClock::Gaps::Closed); }

    /// The last frame, once the input is over.
    bool takeLast(AVData& frame) { return reader_.readLast(found_) && finish(frame, FrameClock::Gaps::Closed); }

    /// What comes next doesn't continue what came before; times still rise.
    void restart() { reader_.restart(); }

    int inputData(Bytes data, bool whole) override;
    int scanIndex(Bytes data, std::vector<KeyFramePlace>& places) override;
    void reset() override;

    // For a program that reads a recording in pieces of its own size; nothing here does.

    /// Frames before that time in the stream (microseconds) are dropped until the first later one.
    void setSkipBefore(std::int64_t time) { skipBefore_ = time; }

    /// Frames that were completed since the last reset, dropped ones included.
    int getFrameCount() const { return frameCount_; }
    int getInputLength() const { return inputLength_; }
    /// The bytes behind the last whole packet. Whoever reads on gives them again.
    int getTrailingBytes() const { return trailingBytes_; }
    /// Trailing bytes and, after a whole input, the frame that it cuts.
    int getTailLength() const { return trailingBytes_ + lastGroupLength_; }
    int getLastPacketGroupLength() const { return lastGroupLength_; }

    // Of the pictures, once a key frame told them.
    int getImageHeight() const { return imageHeight_; }
    int getImageWidth() const { return imageWidth_; }
    int getImageFormatId() const { return imageFormatId_; }

private:
    bool take(Bytes& input, AVData& frame, FrameClock::Gaps gaps);
    bool finish(AVData& frame, FrameClock::Gaps gaps);
    int parseAll(Bytes data);
    int parseMore() override;

    TransportReader reader_;
    TransportFrame found_;
    FrameClock clock_;
    std::optional<std::int64_t> skipBefore_;
    Bytes input_;
    int frameCount_ = 0;
    int inputLength_ = 0;
    int trailingBytes_ = 0;
    int lastGroupLength_ = 0;
    int imageHeight_ = 0;
    int imageWidth_ = 0;
    int imageFormatId_ = 0;
};

}  // namespace vexcore
