/*
 * Runs the parser over program streams from foreign programs, from PSPacker and from bytes written
 * by hand, and lets ffmpeg and ffprobe judge what PSPacker writes. A stream goes in piece by
 * piece: read is called until a piece gives no more frames, and finish then gives up those still
 * held back. Frames are reduced to time, size, key flag and checksum to be compared with what
 * ffprobe finds. Packer and parser both carry state from one frame to the next, so the order of
 * the frames matters in each test.
 */
#include "vexcore/media/PSPacketParser.h"

#include <gtest/gtest.h>

#include "tests/TestFolder.h"
#include "tests/vexcore/media/Clips.h"
#include "vexcore/AVData.h"
#include "vexcore/media/PSPacker.h"

namespace vexcore {
namespace {

constexpr std::int64_t Start = 1'700'000'000'000'000;
constexpr const char* H265 = "-c:v libx265 -x265-params open-gop=0:log-level=none";

struct Read {
    std::vector<FrameMark> frames;
    std::string packets;
    std::string_view codec;  // of the last
};

/// The frames of one kind, their times in microseconds, and the packets of all.
Read read(const std::string& stream, std::size_t pieceSize, bool video = true) {
    Read all;
    PSPacketParser parser;
    ProgramFrame frame;
    // The packets have to be added before the kind is checked. After the return, those of the
    // other kind would be missing, and the result would no longer match the stream byte for byte.
    const auto keep = [&] {
        all.packets.append(frame.packets.begin(), frame.packets.end());
        if ((frame.stream.isVideo()) != video) return;
        all.codec = frame.stream.codec;
        all.frames.push_back({frame.time, frame.bytes.size(), frame.key, adler32(frame.bytes)});
    };
    // read moves the piece on past what it took, which is what ends the inner loop. finish is
    // called in a loop as well, since more than one frame can be held back.
    forEachPiece(stream, pieceSize, [&](Bytes piece) {
        while (parser.read(piece, frame)) keep();
    });
    while (parser.finish(frame)) keep();
    return all;
}

std::string pack(PSPacker& packer, const AVData& frame) {
    // The 1,000 spare bytes are room for headers. A frame that the packer leaves out also counts
    // as success, with nothing written, and gives an empty string here.
    std::string out(static_cast<std::size_t>(frame.getDataLength()) + 1000, '\0');
    int written = 0;
    EXPECT_EQ(packer.pack(frame, out.data(), static_cast<int>(out.size()), written), 0);
    out.resize(static_cast<std::size_t>(written));
    return out;
}

void fill(AVData& frame, int type, int frameType, const std::string& bytes, int number) {
    frame.setESStreamType(type);
    frame.setEncoderType(type == AVData::Video ? EncoderType::H264 : EncoderType::G711A);
    frame.setFrameType(frameType);
    // The number counts pictures of 40 ms, which fits the 25 a second set below. It may be
    // negative: -9,000 lies 360 seconds before Start.
    frame.setTimeStamp(Start + number * 40'000);
    frame.setFrameRate(25);
    frame.setBitRate(4000);
    frame.setData(bytes.data(), static_cast<int>(bytes.size()));
}

}  // namespace

TEST(PSPacketParser, TakesTheFramesOutOfForeignStreams) {
    const TempFolder folder;
    ffmpeg(clip("-f vob '" + folder / "ffmpeg.mpg" + "'"));
    ffmpeg(clip("-c:v mpeg2video -c:a ac3 -f dvd '" + folder / "mpeg2.mpg" + "'"));
    ffmpeg(clip("-c:v mpeg1video -f mpeg '" + folder / "mpeg1.mpg" + "'"));
    writeFile(folder / "gstreamer.mpg", readFile(testFolder() + "/vexcore/media/gstreamer.mpg"));
    const struct {
        const char *name, *codec;
    } files[] = {{"ffmpeg.mpg", "h264"}, {"mpeg2.mpg", "mpgv"}, {"mpeg1.mpg", "mpgv"}, {"gstreamer.mpg", "h264"}};
    for (const auto& [name, codec] : files) {
        std::vector<FrameMark> expected = probe(folder / name, "v");
        // Without a lower bound, a clip in which ffprobe finds nothing could pass with no frame
        // compared.
        ASSERT_GE(expected.size(), 20u);
        const std::string stream = readFile(folder / name);
        // Single bytes put a cut inside every start code and header, while the whole stream at
        // once makes one piece give many frames.
        for (const std::size_t size : {std::size_t{1}, std::size_t{2048}, std::size_t{0}, stream.size()}) {
            auto [frames, packets, found] = read(stream, size);
            EXPECT_EQ(found, codec);
            ASSERT_EQ(frames.size(), expected.size()) << name << " in pieces of " << size;
            for (std::size_t i = 0; i < frames.size(); ++i) {
                frames[i].time = expected[i].time;  // not every frame has one there
                EXPECT_EQ(frames[i], expected[i]) << name << " in pieces of " << size << ", frame " << i;
            }
        }
    }
}

/// Where these pictures begin, ffprobe sees a byte later than they do.
TEST(PSPacketParser, TakesH265OutOfForeignStreams) {
    const TempFolder folder;
    ffmpeg(clip(std::string(H265) + " -f vob '" + folder / "h265.mpg" + "'"));
    // The pictures are copied, not encoded again, so this bare stream holds the very bytes that
    // the parser's frames must add up to.
    ffmpeg("-i '" + folder / "h265.mpg" + "' -map v -c copy -f hevc '" + folder / "pictures" + "'");
    const std::vector<FrameMark> expected = probe(folder / "h265.mpg", "v");
    const std::string stream = readFile(folder / "h265.mpg");
    PSPacketParser parser;
    ProgramFrame frame;
    std::string pictures;
    std::size_t count = 0;
    const auto check = [&] {
        if (!frame.stream.isVideo()) return;
        // An ASSERT inside a lambda leaves only the lambda. A surplus frame thus fails here
        // without reading past the end of expected, and the loops outside go on.
        ASSERT_LT(count, expected.size());
        EXPECT_EQ(frame.key, expected[count++].key);
        EXPECT_EQ(frame.stream.codec, "h265");
        // The length is given because the string would otherwise end at its first zero byte.
        EXPECT_EQ(std::string(frame.bytes.begin(), frame.bytes.begin() + 4), std::string("\0\0\0\1", 4));
        pictures.append(frame.bytes.begin(), frame.bytes.end());
    };
    forEachPiece(stream, 0, [&](Bytes piece) {
        while (parser.read(piece, frame)) check();
    });
    while (parser.finish(frame)) check();
    EXPECT_EQ(count, expected.size());
    // Compared inside EXPECT_TRUE, so that a failure doesn't print two whole binary streams.
    EXPECT_TRUE(pictures == readFile(folder / "pictures"));
}

// The packets of each frame go in by themselves and finish is not called, so a frame has to come
// out on the strength of its own packets, without a look at the next one.
TEST(PSPacketParser, TakesWhatWePackedAtOnce) {
    PSPacker packer;
    std::string large(150'000, 'x'), full(PSPacker::LongestPayload, 'f');
    const std::string small = "small", sound = "sound";
    std::string stream;
    std::vector<std::size_t> sizes;
    const struct {
        int type, frameType;
        const std::string& bytes;
    } frames[] = {
        {AVData::Audio, 0, sound}, {AVData::Video, AVData::PFrame, small}, {AVData::Video, AVData::IFrame, large},
        {AVData::Audio, 0, sound}, {AVData::Video, AVData::PFrame, full},  {AVData::Video, AVData::PFrame, small},
    };
    PSPacketParser parser;
    ProgramFrame frame;
    int number = 0;
    for (const auto& each : frames) {
        AVData data;
        fill(data, each.type, each.frameType, each.bytes, number++);
        const std::string packed = pack(packer, data);
        Bytes input = bytesOf(packed.data(), packed.size());
        while (parser.read(input, frame)) {
            sizes.push_back(frame.bytes.size());
            // Feeding the last small picture first brings out the full one that was waiting. Its
            // size is not the 5 bytes of the current entry, so it is counted in sizes but not
            // checked against the wrong entry.
            if (frame.bytes.size() != each.bytes.size()) continue;
            EXPECT_EQ(std::string(frame.packets.begin(), frame.packets.end()), packed);
            EXPECT_EQ(frame.time, data.getTimeStamp());
            EXPECT_EQ(frame.bitRate, 4000u);
            EXPECT_EQ(frame.frameRate, 25);
            EXPECT_EQ(frame.key, each.frameType == AVData::IFrame);
        }
    }
    // The picture before the first key frame isn't packed; one that fills its packets waits for the next frame.
    EXPECT_EQ(sizes, (std::vector<std::size_t>{5, 150'000, 5, PSPacker::LongestPayload, 5}));
}

TEST(PSPacketParser, GivesThePacketsAsTheyCame) {
    const TempFolder folder;
    ffmpeg(clip("-t 1 -f vob '" + folder / "ffmpeg.mpg" + "'"));
    for (const std::string& path : {folder / "ffmpeg.mpg", testFolder() + "/vexcore/media/gstreamer.mpg"}) {
        const std::string stream = readFile(path), packets = read(stream, 0).packets;
        // Less than 3,000 bytes may be missing, and the next check allows that at the end only:
        // what was given must be a prefix of the stream, with nothing lost or changed before it.
        EXPECT_GT(packets.size() + 3000, stream.size());
        EXPECT_EQ(packets, stream.substr(0, packets.size()));
    }
}

TEST(PSPacketParser, ReadsFramesThatAreDescribedByHand) {
    // All these strings contain zero bytes, so each needs its length spelled out.
    const std::string pack("\0\0\1\xBA\x44\0\4\0\4\1\0\0\3\xF8", 14);
    const std::string map("\0\0\1\xBC\0\2\0\0", 8), header("\0\0\1\xBB\0\2\0\0", 8);
    // The packet length 10 counts three header bytes, five of time and two of data. The time bits,
    // without their markers, are 0, 2 and 0x5F90, so 2 * 32,768 + 24,464 = 90,000 ticks, or one
    // second. The literal is split because "\x21ab" would be read as one long hex escape.
    const std::string timed(
        "\0\0\1\xE0\0\x0A\x80\x80\5\x21\0\5\xBF\x21"
        "ab",
        16);  // 90,000 ticks
    // Here the length 5 counts three header bytes and "cd". With no time of its own the packet
    // continues the frame before it; if there is none, it begins a frame at time 0.
    const std::string untimed("\0\0\1\xE0\0\5\x80\0\0cd", 11);
    // A system header or a map ahead of the picture marks it as a key frame, and either is enough.
    // A pack header alone does not, nor does one between two packets split the frame they share.
    // Stray bytes before the first pack are skipped.
    const struct {
        std::string stream;
        bool key;
        std::int64_t time;
        std::string bytes;
    } cases[] = {
        {"xyz" + pack + timed, false, 1'000'000, "ab"},
        {pack + header + map + timed, true, 1'000'000, "ab"},
        {pack + map + timed, true, 1'000'000, "ab"},
        {pack + header + timed, true, 1'000'000, "ab"},
        {pack + untimed, false, 0, "cd"},
        {pack + timed + untimed, false, 1'000'000, "abcd"},
        {pack + timed + pack + untimed, false, 1'000'000, "abcd"},
    };
    for (const auto& each : cases) {
        PSPacketParser parser;
        ProgramFrame frame;
        Bytes input = bytesOf(each.stream.data(), each.stream.size());
        ASSERT_FALSE(parser.read(input, frame)) << "more could follow";
        ASSERT_TRUE(parser.finish(frame));
        EXPECT_EQ(frame.key, each.key);
        EXPECT_EQ(frame.time, each.time);
        EXPECT_EQ(std::string(frame.bytes.begin(), frame.bytes.end()), each.bytes);
    }
}

TEST(PSPacker, WritesWhatForeignPlayersRead) {
    const TempFolder folder;
    // The empty entry adds no encoder option, so clip's own choice stands.
    for (const char* encoder : {"", H265}) {
        ffmpeg(clip(std::string(encoder) + " '" + folder / "source.ts" + "'"));
        ffmpeg("-i '" + folder / "source.ts" + "' -map v -c copy -f vob '" + folder / "source.mpg" + "'");
        PSPacker packer;
        std::string packed;
        PSPacketParser parser;
        ProgramFrame frame;
        const std::string source = readFile(folder / "source.mpg");
        int number = 0;
        // finish is not called, so what the parser still holds at the end is neither packed nor
        // counted. number ends as the count of packed frames.
        for (Bytes input = bytesOf(source.data(), source.size()); parser.read(input, frame); ++number) {
            AVData data;
            frame.describe(data);
            data.setTimeStamp(Start + number * 40'000);
            packed += pack(packer, data);
        }
        writeFile(folder / "packed.mpg", packed);
        std::vector<FrameMark> expected = probe(folder / "source.ts", "v"), found = probe(folder / "packed.mpg", "v");
        ASSERT_EQ(found.size(), static_cast<std::size_t>(number));
        found.pop_back();  // what is seen of it depends on the next one
        expected.resize(found.size());
        // A picture of 40 ms is 3,600 ticks of the 90 kHz clock. The packer counts from its first
        // picture, so the times begin at 0 although the frames were stamped from Start.
        for (std::size_t i = 0; i < found.size(); ++i) expected[i].time = static_cast<std::int64_t>(i) * 3600;
        EXPECT_EQ(found, expected) << encoder;
        // Decodes every picture and throws the result away; -xerror turns an error on the way into
        // a failed run.
        ffmpeg("-xerror -i '" + folder / "packed.mpg" + "' -f null -");
    }
}

TEST(PSPacker, SaysHowItsStreamsAreCoded) {
    constexpr int LeftOut = 0, Refused = -6;
    // A toldEncoder of -1 means that nothing comes out of the parser, either because the packer
    // refused the frame with -6 or because it left it out and still returned 0. Several encoders
    // share one answer: 4 and 5 come back as 1, 8 and 9 as 7.
    const struct {
        int type, encoder, toldEncoder, result = 0;
    } cases[] = {
        {AVData::Video, 0, 0},
        {AVData::Video, 1, 1},
        {AVData::Video, 4, 1},
        {AVData::Video, 5, 1},
        {AVData::Video, 7, 7},
        {AVData::Video, 8, 7},
        {AVData::Video, 9, 7},
        {AVData::Video, EncoderType::MJPEG, -1, Refused},
        {AVData::Video, 42, -1, Refused},
        {AVData::Audio, EncoderType::G711A, EncoderType::G711A},
        {AVData::Audio, EncoderType::G7231, EncoderType::G7231},
        {AVData::Audio, EncoderType::G711U, -1, LeftOut},
        {AVData::Video, 1, 1},
    };
    // One packer and one parser serve all cases, so a change of encoder has to show in the very
    // next frame. The last case repeats an earlier one to prove that refusals in between do no
    // harm.
    PSPacker packer;
    PSPacketParser parser;
    const std::string bytes = "frame";
    for (const auto& each : cases) {
        AVData frame, told;
        fill(frame, each.type, AVData::IFrame, bytes, 0);
        frame.setEncoderType(each.encoder);
        char packed[1000];
        int length = 0;
        EXPECT_EQ(packer.pack(frame, packed, sizeof packed, length), each.result) << each.encoder;
        // After a refusal length is still 0, and the parser gets an empty input.
        Bytes input = bytesOf(packed, static_cast<std::size_t>(length));
        ProgramFrame read;
        ASSERT_EQ(parser.read(input, read), each.toldEncoder >= 0) << each.encoder;
        if (each.toldEncoder < 0) continue;
        read.describe(told);
        EXPECT_EQ(told.getEncoderType(), each.toldEncoder);
        EXPECT_EQ(told.getESStreamType(), each.type);
    }
}

TEST(PSPacker, GoesOnWhereTheClockOfTheCameraStepsBack) {
    // The first picture, 100, becomes 0. At the step from 102 to -9,000 the time goes on by one
    // picture, from 2 to 3, and later distances count from there: -8,997 is three further on and
    // gives 6. The sound at -8,996 gets 6, the picture of the same time 7. The last entry steps
    // back again and gives 8.
    const struct {
        int time, expected;  // in pictures
        int type = AVData::Video;
    } frames[] = {{100, 0},    {101, 1},    {101, 1, AVData::Audio},    {102, 2},    {-9'000, 3},
                  {-8'999, 4}, {-8'997, 6}, {-8'996, 6, AVData::Audio}, {-8'996, 7}, {-8'999, 8}};
    PSPacker packer;
    const std::string bytes = "frame";
    for (const auto& each : frames) {
        AVData frame;
        fill(frame, each.type, AVData::IFrame, bytes, each.time);
        const std::string packed = pack(packer, frame);
        PesHeader header;
        // A start code is two zero bytes, a one and the stream id. The search uses the last two,
        // since a C string can't begin with zeros, and goes back two bytes to where the code
        // begins.
        const std::size_t at = packed.find(each.type == AVData::Video ? "\1\xE0" : "\1\xC0") - 2;
        ASSERT_TRUE(PesHeader::parse(bytesOf(packed.data(), packed.size()).subspan(at), header));
        EXPECT_EQ(header.presentation, static_cast<std::uint64_t>(each.expected) * 3600) << each.time;
    }
}

TEST(PSPacker, RefusesWhatDoesNotFitBeforeItWrites) {
    PSPacker packer;
    const std::string bytes(70'000, 'x');
    AVData frame;
    fill(frame, AVData::Video, AVData::IFrame, bytes, 0);
    std::string out(80'000, 'o');
    // Not zero, to tell adding from setting: a refusal must leave it at 7, and success must add to
    // it.
    int written = 7;
    EXPECT_EQ(packer.pack(frame, nullptr, 80'000, written), -4);
    // The headers take 78 bytes, which makes 70,078 in all. The frame is longer than the 16-bit
    // length of one packet can say, so it needs more than one.
    const int exact = 70'000 + 14 + 24 + 31 + 9;
    // Too small for the frame alone, just enough for the frame without headers, and one byte short
    // of the whole.
    for (const int room : {69'999, 70'000, exact - 1}) EXPECT_EQ(packer.pack(frame, out.data(), room, written), -2);
    EXPECT_EQ(written, 7);
    EXPECT_EQ(out, std::string(80'000, 'o'));
    EXPECT_EQ(packer.pack(frame, out.data(), exact, written), 0);
    EXPECT_EQ(written, 7 + exact);
    // The output starts at the front of the buffer, not 7 bytes in, and ends exactly where it was
    // said to.
    EXPECT_EQ(out[static_cast<std::size_t>(exact)], 'o');
}

}  // namespace vexcore
