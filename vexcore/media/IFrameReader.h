#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <vector>

#include "vexcore/AVData.h"
#include "vexcore/media/Bytes.h"

namespace vexcore {

/// Where a key frame lies in a stream, and what an index wants to know of it.
struct KeyFramePlace {
    std::uint64_t begin = 0;  ///< counted from the first byte that was ever scanned
    std::int64_t time = 0;    ///< microseconds
    std::uint32_t sequence = 0;
    bool operator==(const KeyFramePlace&) const = default;
};

/// Frames of a recorded stream that can be walked in both directions. Results are 0, -1 when there is no such frame or
/// the input is used up, -2 when a search finds nothing in a range that holds what is looked for. Frames belong to the
/// reader and are valid until its next reset or input.
class IFrameReader {
public:
    virtual ~IFrameReader() = default;

    /// Reads all frames of the data, or as many as the calls below ask for; the data must then stay as long.
    virtual int inputData(Bytes data, bool whole) = 0;
    /// Appends the places of the key frames and keeps no frame. The data continue what was scanned before.
    virtual int scanIndex(Bytes data, std::vector<KeyFramePlace>& places) = 0;
    /// Drops the frames.
    virtual void reset();

    void seekToBegin() { cursor_ = -1; }
    void seekToEnd() { cursor_ = count(); }
    /// Goes back to where the last move began.
    bool restorePosition();

    int nextFrame(AVData*& frame);
    int nextVideoFrame(AVData*& frame);
    int nextIFrame(AVData*& frame);
    int previousFrame(AVData*& frame);
    int previousVideoFrame(AVData*& frame);
    int previousIFrame(AVData*& frame, bool includeCurrent);

    // For a program that looks for pictures in what it has read; the kit's players only move.

    /// The first frame at or after the number or time; unless forward is 1, the last one at or before it.
    int findIFrameBySequence(std::int64_t sequence, AVData*& frame, int forward);
    int findVideoFrameBySequence(std::int64_t sequence, AVData*& frame, int forward);
    int findVideoFrameByTime(std::int64_t time, AVData*& frame, int forward);

    // -1 when there is none
    std::int64_t getFirstSequenceId() const;
    std::int64_t getLastSequenceId() const;
    std::int64_t getFirstTimeStamp() const;
    std::int64_t getLastTimeStamp() const;
    std::int64_t getFirstVideoSequenceId() const;
    std::int64_t getLastVideoSequenceId() const;
    std::int64_t getFirstVideoTimeStamp() const;
    std::int64_t getLastVideoTimeStamp() const;
    std::int64_t getVideoFrameCount() const;
    bool isEmpty() const { return frames_.empty(); }

protected:
    /// Appends a copy; what travelled beside the frame isn't kept. False without memory.
    bool append(const AVData& frame);
    /// From now on the first frames go when the bytes of all become more. The last one always stays.
    void setMostBytes(std::size_t bytes) { mostBytes_ = bytes; }
    int count() const { return static_cast<int>(frames_.size()); }
    bool isAllSeen() const { return cursor_ >= count() - 1; }
    bool lastIsVideo() const { return !frames_.empty() && frames_.back()->isVideo(); }

private:
    using Kind = bool (*)(const AVData&);

    /// Appends one more frame of the input; -1 when it is used up.
    virtual int parseMore() { return -1; }

    int forward(AVData*& frame, Kind wanted);
    int backward(AVData*& frame, Kind wanted, int start);
    int give(AVData*& frame, int index);
    const AVData* first(Kind wanted) const;
    const AVData* last(Kind wanted) const;
    int findBySequence(std::int64_t sequence, AVData*& frame, int forward, Kind wanted);

    std::vector<std::unique_ptr<AVData>> frames_;
    std::size_t bytes_ = 0;  // of them all
    std::size_t mostBytes_ = std::numeric_limits<std::size_t>::max();
    int cursor_ = -1;  // of the frame that was given last
    int saved_ = 0;    // where it stood before the last move
};

}  // namespace vexcore
