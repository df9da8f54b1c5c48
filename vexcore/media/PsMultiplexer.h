#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "vexcore/media/PsHeaders.h"
#include "vexcore/media/PsStreamFormat.h"

namespace vexcore {

/// A header, and the piece of a frame that comes behind it.
struct PsBlock {
    std::string header;
    Bytes payload;
};

/// Makes one program stream of the frames of up to seven streams. What cameras send goes through PSPacker; this is for
/// whoever has more streams or other codecs.
class PsMultiplexer {
public:
    static constexpr std::size_t MostStreams = 7;
    static constexpr std::size_t LongestPayload = 65500;  ///< of one packet; a shorter one ends the frame

    /// False writes MPEG-1, which players of that time need.
    explicit PsMultiplexer(bool mpeg2 = true) : mpeg2_(mpeg2) {}

    /// A format needs no more than its codec. The number of the stream, from 1; -1 for an unknown codec, an id that is
    /// taken, and the eighth stream.
    int addStream(PsStreamFormat format);

    /// The payload must live until it is written. False for an unknown stream, and for a frame that has a time to
    /// decode it and none to show it.
    bool pushFrame(int streamNumber, const PsFrame& frame);

    /// Adds all frames that wait, the earliest first. Pictures begin with a pack header, and key frames have the map of
    /// the streams behind it.
    void mux(std::vector<PsBlock>& out);

    /// Describes the buffers that a player needs. Players that want it, want it behind the first pack header.
    std::string getSystemHeader() const { return writeSystemHeader(formats_, rateBound_); }

    /// Forgets all streams and what waits.
    void clear() { *this = PsMultiplexer(mpeg2_); }

private:
    void write(const PsStreamFormat& format, const PsFrame& frame, std::vector<PsBlock>& out);
    void measure(std::uint64_t ticks);

    bool mpeg2_;
    std::vector<PsStreamFormat> formats_;
    std::vector<std::deque<PsFrame>> queues_;

    // the rate of the stream in units of 50 bytes a second, measured anew each second
    std::uint32_t rateBound_ = 32250;
    std::uint64_t windowStart_ = 0;
    std::uint64_t windowBytes_ = 0;
};

}  // namespace vexcore
