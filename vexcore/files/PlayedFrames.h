#pragma once

#include <cstdint>
#include <cstdlib>
#include <deque>

#include "platform/TimeUnits.h"
#include "vexcore/media/TSFrameReader.h"

namespace vexcore {

class IRetriever;

/// Where a frame stands in a recording: how far behind which key frame.
struct FramePlace {
    std::int64_t keyTime = 0;  ///< microseconds
    std::uint32_t keySequence = 0;
    int behind = 0;
    /// Times that had to be corrected differ a little between two readings.
    bool operator==(const FramePlace& other) const {
        return keySequence == other.keySequence && behind == other.behind &&
               std::abs(keyTime - other.keyTime) < quenor::Second;
    }
};

/// The frames of a recording from where its retriever stands, and those before them as long as there is room.
class PlayedFrames : public TSFrameReader {
public:
    explicit PlayedFrames(IRetriever& source);

    /// Goes to a frame that is still to come; Result::NoSuchPlace when it doesn't.
    int goTo(const FramePlace& place);

    bool isStarted() const { return !places_.empty(); }
    const FramePlace& first() const { return places_.front(); }
    const FramePlace& last() const { return places_.back(); }

private:
    int parseMore() override;
    int readMore(AVData& frame);

    IRetriever& source_;
    Bytes piece_;
    bool isOver_ = false;
    std::deque<FramePlace> places_;  // of the frames that are kept
};

}  // namespace vexcore
