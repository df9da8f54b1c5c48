/*
 * Feeds RTP packets to an RtpFrameAssembler and checks which frames come out, in what order, and
 * what becomes of incomplete or false ones. A test lists pieces by source, timestamp and payload;
 * take() turns each into a packet and gathers the data of the finished frames. The heads that
 * begin a frame come from headsOf, either in the extension or before the data in the payload.
 */
#include "vexcore/live/RtpFrameAssembler.h"

#include <gtest/gtest.h>

#include "base/text/Buffer.h"
#include "vexcore/AVData.h"
#include "vexcore/media/AVFrameInfoHead.h"

namespace vexcore {
namespace {

/// The heads of a frame with so many bytes of data.
std::string headsOf(std::uint32_t length) {
    AVPacketHead packet;
    packet.streamFormat = AVData::ElementaryStream;
    // The packet's length counts the frame's head as well as its data, while dataLength below
    // counts the data alone.
    packet.length = AVFrameInfoHead::Length + length;
    AVFrameInfoHead frame;
    frame.dataLength = length;
    quenor::Buffer bytes;
    bytes.alloc(AVPacketHead::Length + AVFrameInfoHead::Length);
    packet.write(bytes);
    frame.write(bytes);
    return {bytes.getData(), std::size_t(bytes.getLength())};
}

class RtpFrames : public testing::Test {
protected:
    struct Piece {
        std::uint32_t source, timestamp;
        std::string payload;
        std::string heads{};  // in its extension
    };

    /// The data of the frames that these pieces complete, each before a blank.
    std::string take(const std::vector<Piece>& pieces) {
        std::string frames;
        for (const Piece& piece : pieces) {
            quenor::RtpPacket packet;
            packet.source = piece.source;
            packet.timestamp = piece.timestamp;
            packet.extensionId = piece.heads.empty() ? 0 : 100;
            packet.extension = piece.heads;
            packet.payload = piece.payload;
            AVPacketHead head;
            Bytes body;
            // Any result but 0 means that this piece has completed no frame. A finished body still
            // begins with the frame's head, which is cut off below.
            if (assembler_.take(packet, head, body) != 0) continue;
            const Bytes data = body.subspan(AVFrameInfoHead::Length);
            frames.append(reinterpret_cast<const char*>(data.data()), data.size()) += ' ';
        }
        return frames;
    }
    // It lasts for a whole test, so pieces left over from one take() can still matter in the next.
    RtpFrameAssembler assembler_;
};

TEST_F(RtpFrames, PiecesOfSeveralMayAlternate) {
    const std::string four = headsOf(4), two = headsOf(2);
    EXPECT_EQ(take({{1, 10, "pi", four}, {1, 11, "so", two}, {2, 10, "ot", four}, {1, 10, "ct"}, {2, 10, "he"}}),
              "so pict othe ");
    // Here the heads lead the payload instead of filling the extension. "ag" and "ai" make up the
    // four bytes, while "un" is complete at once and overtakes them.
    EXPECT_EQ(take({{1, 10, four + "ag"}, {1, 11, two + "un"}, {1, 10, "ai"}}), "un agai ");
}

TEST_F(RtpFrames, OneThatLacksAPieceNeverComesOut) {
    const std::string four = headsOf(4);
    EXPECT_EQ(take({{1, 10, "ct"}, {1, 11, "next", four}}), "next ") << "its first piece is lost";
    EXPECT_EQ(take({{1, 12, "pi", four}, {1, 13, "next", four}}), "next ") << "its last one";
    // The "pi" of time 12 is still unfinished, and new heads at that time begin the frame afresh:
    // the result is "next", not something that starts with "pi".
    EXPECT_EQ(take({{1, 12, "next", four}}), "next ") << "the same time once more";
    for (std::uint32_t time = 100; time < 200; ++time) EXPECT_EQ(take({{1, time, "pi", four}}), "");
    // Of the hundred unfinished frames, time 199 still finds its "pi" and time 100 no longer does.
    EXPECT_EQ(take({{1, 199, "ct"}, {1, 100, "ct"}}), "pict ") << "few are kept, the latest ones";
}

TEST_F(RtpFrames, HeadsThatCannotBeTrueBeginNothing) {
    std::string tooLong = headsOf(4), tooShort = headsOf(4), unmarked = headsOf(4);
    tooLong[16] = '\x7F';
    tooShort[19] = 3;
    unmarked[0] = 0;
    EXPECT_EQ(take({{1, 10, "four", tooLong}, {1, 11, "four", tooShort}, {1, 12, "four", unmarked}, {1, 13, ""}}), "");
    // Six bytes where the heads announce four give no frame, and they don't keep a correct one of
    // the same time from coming out.
    EXPECT_EQ(take({{1, 14, "longer", headsOf(4)}, {1, 14, "four", headsOf(4)}}), "four ");
}

}  // namespace
}  // namespace vexcore
