#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "vexcore/AVData.h"
#include "vexcore/media/KeyFrameGate.h"

namespace vexcore {

/// Watches what a camera sends for all that a recording can't simply go on over: lost pictures, another encoder or
/// image size, a clock that was set. It counts what is lost and notes for the log what happened.
class StreamWatch {
public:
    StreamWatch();

    /// False for a frame that nobody could decode. The group is the one that still grows, by the time of its first
    /// frame.
    bool admits(const AVDescription& frame, std::int64_t groupBegin);
    /// Whether a stream goes on over ten seconds without a picture.
    void setIgnoreTimeJump(bool on) { ignoresJumps_ = on; }
    /// There was no room for the frame, or it can't be packed: what builds on it is of no use either.
    void lose(const AVDescription& frame);
    /// Pictures went that were held for a recording to come.
    void countDropped(int pictures, int keys);

    /// Whether the next group doesn't go on where the last one ended, until that one has begun.
    bool isBroken() const { return isBroken_; }
    void endBreak() { isBroken_ = false; }

    bool hasNotes() const { return !notes_.empty(); }
    std::vector<std::string> takeNotes();

private:
    void count(const AVDescription& picture);
    bool findBreak(const AVDescription& picture);
    void report();
    void note(const std::string& text);

    KeyFrameGate gate_;
    bool isBroken_ = false;
    bool ignoresJumps_ = true;
    AVData last_;  // what is known of the last picture that was admitted
    std::uint32_t lastNumber_ = 0;
    std::int64_t lastTime_ = -1;

    struct Losses {
        long source = 0;  // before they came here, by the numbers of the pictures
        long pictures = 0, keys = 0;
        long dropped = 0, droppedKeys = 0;
        long followers = 0;  // which build on lost ones
    } losses_;
    std::int64_t nextReport_;
    std::vector<std::string> notes_;
};

}  // namespace vexcore
