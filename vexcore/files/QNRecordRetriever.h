#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "vexcore/DeviceInfoEx.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/files/PlayedFrames.h"

namespace vexcore {

class IRetriever;

/// Plays a recording frame by frame, forwards and backwards. A frame belongs to the player and is valid until the next
/// call; Result::EndOfFile says that there is none. When the way to the recording breaks, it is opened anew and goes on
/// where it was. One thread uses it; any may close it for good.
class QNRecordRetriever {
public:
    explicit QNRecordRetriever(std::unique_ptr<IRetriever> source);
    ~QNRecordRetriever();

    int open(const RecordInfo& record, bool flag);
    void close();

    int nextFrame(AVData& frame) { return forwards(&IFrameReader::nextFrame, frame); }
    int nextVideoFrame(AVData& frame) { return forwards(&IFrameReader::nextVideoFrame, frame); }
    int nextIFrame(AVData& frame) { return forwards(&IFrameReader::nextIFrame, frame); }
    int previousFrame(AVData& frame);
    int previousVideoIFrame(AVData& frame, bool includeCurrent);

    /// The last key frame until that time, in seconds, or the next one where nothing was recorded then.
    int locateFrame(std::uint32_t time, AVData& frame);
    /// The last key frame before it.
    int locatePreIFrame(std::uint32_t time, AVData& frame);
    /// Goes back to where the last call began.
    bool recallRead() { return frames_ && frames_->restorePosition(); }

private:
    using Move = std::function<int(IFrameReader&, AVData*&)>;

    int forwards(int (IFrameReader::*move)(AVData*&), AVData& frame);
    int backwards(const Move& move, AVData& frame);
    int locate(int (IRetriever::*way)(unsigned long), std::uint32_t time, AVData& frame);
    int prepare();
    int openSource();
    int returnTo(FramePlace place);

    const std::unique_ptr<IRetriever> source_;
    std::atomic<bool> isClosed_{false};
    RecordInfo record_;
    bool flag_ = false;
    std::unique_ptr<PlayedFrames> frames_;
    std::optional<FramePlace> lost_;  // where the way to the recording broke
};

/// Plays what a device has recorded, frame by frame.
class QNRemoteRecordRetriever : public QNRecordRetriever {
public:
    QNRemoteRecordRetriever(const DeviceInfoEx& device, bool readsAhead);
};

}  // namespace vexcore
