/*
 * Sends a series of frames through two StreamReaders, one for transport and one for program
 * streams, and checks which are packed, left out or refused. A Source hands the same stored frame
 * to both. The readers live through the whole series, so a frame that is left out or refused
 * mustn't spoil those after it.
 */
#include "vexcore/live/StreamReader.h"

#include <gtest/gtest.h>

#include "vexcore/AVFrameData.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

struct Source : FrameSource {
    // Gives out the stored frame on every call and ignores its other arguments, so both readers
    // see the same input.
    int read(AVData& out, bool, bool, int) override {
        out = frame;
        return 0;
    }
    AVData frame;
};

TEST(StreamReader, LeavesOutSoundThatNoStreamHolds) {
    constexpr int Unknown = 42, LeftOut = Result::NothingReceived, Unfit = Result::WrongEnvironment;
    const struct {
        // The order matters. Unknown sound is only left out, whether before or after other frames,
        // while an unknown picture is an error. Sound 103 and picture 2 fit into a transport
        // stream but not into a program stream, and picture 7 must still pass in both at the end.
        int type, encoder, inTransport, inProgram;
    } frames[] = {
        {AVData::Video, 1, 0, 0},         {AVData::Audio, Unknown, LeftOut, LeftOut},
        {AVData::Audio, 103, 0, LeftOut}, {AVData::Video, Unknown, Unfit, Unfit},
        {AVData::Video, 2, 0, Unfit},     {AVData::Audio, Unknown, LeftOut, LeftOut},
        {AVData::Video, 7, 0, 0},
    };
    const auto source = std::make_shared<Source>();
    StreamReader transport, program;
    for (const auto& [type, encoder, inTransport, inProgram] : frames) {
        AVData& frame = source->frame;
        frame.setStreamFormat(AVData::ElementaryStream);
        frame.setESStreamType(type);
        frame.setEncoderType(encoder);
        frame.setFrameType(type == AVData::Video ? AVData::IFrame : 0);
        frame.setData("frame", 5);
        AVFrameData out;
        EXPECT_EQ(transport.readTS(source, out, {.copies = false}), inTransport) << type << " " << encoder;
        EXPECT_EQ(program.readPS(source, out, {.copies = false}), inProgram) << type << " " << encoder;
    }
}

}  // namespace
}  // namespace vexcore
