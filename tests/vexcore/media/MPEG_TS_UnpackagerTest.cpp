/*
 * Compares the pictures the unpackager finds in streams made by ffmpeg with what a probe of the
 * same files tells. unpack() feeds a stream in pieces and keeps the bytes that weren't consumed,
 * and markOf() reduces a frame to time, size, key mark and checksum.
 */
#include "vexcore/MPEG_TS_Unpackager.h"

#include <gtest/gtest.h>

#include "tests/vexcore/media/Clips.h"
#include "vexcore/AVData.h"

namespace vexcore {
namespace {

FrameMark markOf(const AVData& frame) {
    const Bytes bytes = bytesOf(frame.getData(), static_cast<std::size_t>(frame.getDataLength()));
    return {frame.getTimeStamp(), bytes.size(), frame.getFrameType() == AVData::IFrame, adler32(bytes)};
}

/// The video frames of a stream that comes in pieces, as a program gets them that keeps what wasn't used.
std::vector<FrameMark> unpack(const std::string& stream, std::size_t pieceSize) {
    MPEG_TS::MPEG_TS_Unpackager unpackager;
    std::vector<FrameMark> frames;
    std::string kept;
    forEachPiece(stream, pieceSize, [&](Bytes piece) {
        kept.append(reinterpret_cast<const char*>(piece.data()), piece.size());
        AVData frame;
        int consumed = 0;
        while (true) {
            const int pid = unpackager.parsePackets(reinterpret_cast<const unsigned char*>(kept.data()),
                                                    static_cast<int>(kept.size()), consumed, frame);
            // Consumed bytes go even when no frame came, or they would be parsed twice. The frame
            // is read after this, so its bytes must not lie in kept.
            kept.erase(0, static_cast<std::size_t>(consumed));
            if (pid == 0) break;
            if (frame.isVideo()) frames.push_back(markOf(frame));
        }
        EXPECT_LT(kept.size(), 188u);
    });
    return frames;
}

}  // namespace

TEST(MPEG_TS_Unpackager, TakesTheFramesOutOfForeignStreams) {
    const TempFolder folder;
    ffmpeg(clip("'" + folder / "plain.ts" + "'"));
    // The copy holds the same pictures, with padding packets that bring the stream to a constant
    // rate.
    ffmpeg("-i '" + folder / "plain.ts" + "' -c copy -muxrate 20M '" + folder / "constant.ts" + "'");
    for (const char* name : {"plain.ts", "constant.ts"}) {
        std::vector<FrameMark> expected = probe(folder / name, "v");
        ASSERT_EQ(expected.size(), 75u);
        expected.pop_back();  // the last frame waits for the next one
        const std::string stream = readFile(folder / name);
        // Single bytes split each packet, while 188 and 1316 = 7 * 188 leave the packets whole.
        for (const std::size_t size :
             {std::size_t{1}, std::size_t{188}, std::size_t{1316}, std::size_t{0}, stream.size()}) {
            std::vector<FrameMark> frames = unpack(stream, size);
            if (frames.size() == 75) frames.pop_back();  // sound came behind it
            EXPECT_EQ(frames, expected) << name << " in pieces of " << size;
        }
    }
}

}  // namespace vexcore
