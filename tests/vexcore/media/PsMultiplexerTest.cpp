/*
 * Checks the multiplexer from both sides: its streams are taken apart again by ffmpeg and by
 * PSPacketParser, and single headers are compared byte for byte. Each test adds its streams first,
 * pushes frames under the numbers that addStream gave, and then has mux turn them into blocks of a
 * header and a payload. Joined in order, the blocks are the stream. Times are in ticks of 27 MHz,
 * and where both forms matter, a flag chooses between MPEG-2 and MPEG-1.
 */
#include "vexcore/media/PsMultiplexer.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <map>

#include "tests/vexcore/media/Clips.h"
#include "vexcore/AVData.h"
#include "vexcore/media/Crc32Mpeg2.h"
#include "vexcore/media/PSPacketParser.h"

namespace vexcore {
namespace {

constexpr std::uint64_t Second = 27'000'000;

/// The frames of a bare elementary stream, where ffprobe cuts it.
std::vector<std::string> cut(const std::string& path) {
    // Prints one packet size per line and nothing else, which is the form the loop below reads.
    const std::string command = "ffprobe -v fatal -show_entries packet=size -of default=nk=1:nw=1 '" + path + "'";
    std::FILE* output = popen(command.c_str(), "r");
    const std::string stream = readFile(path);
    std::vector<std::string> frames;
    std::size_t at = 0;
    for (unsigned long size = 0; output != nullptr && std::fscanf(output, " %lu", &size) == 1; at += size) {
        frames.push_back(stream.substr(at, size));
    }
    EXPECT_EQ(pclose(output), 0) << command;
    // The sizes must add up to the whole file. Otherwise bytes would be left out between or after
    // the frames, and the later comparison with the file would fail for a reason outside the
    // multiplexer.
    EXPECT_EQ(at, stream.size()) << path;
    return frames;
}

std::string join(const std::vector<PsBlock>& blocks) {
    std::string stream;
    for (const PsBlock& block : blocks) {
        stream += block.header;
        stream.append(block.payload.begin(), block.payload.end());
    }
    return stream;
}

PsFrame frameAt(std::uint64_t ticks, const std::string& bytes, bool key = false) {
    PsFrame frame;
    frame.payload = bytesOf(bytes.data(), bytes.size());
    frame.key = key;
    // Both times are the same, which suits streams whose pictures are shown in the order they are
    // decoded in; the video encoders below run with -bf 0 for that.
    frame.pts = frame.dts = ticks;
    return frame;
}

struct Source {
    const char* codec;
    const char* encoder;
    const char* format;
    int framesPerSecond;  // rounded up, so that no time falls behind
    const char* id;       // as ffmpeg names it
};

// The order counts: the first three are video, which the test tells by index, and the ids follow
// from the order in which streams of a kind are added. The sound rates come from 48,000 samples a
// second: 1,024 a frame for AAC gives 46.875, so 47; 1,152 gives 42, 1,536 gives 32 and 512 gives
// 94.
constexpr Source Sources[] = {
    {"h264", "libx264 -preset ultrafast -g 10 -bf 0", "h264", 25, "0x1e0"},
    {"mpgv", "mpeg2video -g 10 -bf 0", "mpeg2video", 25, "0x1e1"},
    {"mp4v", "mpeg4 -g 10 -bf 0", "m4v", 25, "0x1e2"},
    {"mp4a", "aac", "adts", 47, "0x1c0"},
    {"mpga", "mp2", "mp2", 42, "0x1c1"},
    {"a52 ", "ac3", "ac3", 32, "0x80"},
    {"dts ", "dca -strict -2", "dts", 94, "0x88"},
};

}  // namespace

TEST(PsMultiplexer, PacksSevenStreamsThatForeignPlayersRead) {
    const TempFolder folder;
    std::vector<std::vector<std::string>> streams;
    for (const Source& source : Sources) {
        // True for ids such as 0x1e0. Sound has 0x1c0 or, within the private stream, a short id
        // such as 0x80.
        const bool video = source.id[2] == '1' && source.id[3] == 'e';
        const std::string input = video ? "testsrc2=size=352x288:rate=25" : "sine=sample_rate=48000";
        const std::string path = folder / source.format;
        ffmpeg("-f lavfi -i " + input + " -t 2 " + (video ? "-c:v " : "-ac 2 -c:a ") + source.encoder + " -f " +
               source.format + " '" + path + "'");
        streams.push_back(cut(path));
        // Two seconds at 25 pictures a second make 50, the fewest of all the sources.
        ASSERT_GE(streams.back().size(), 50u);
    }
    for (const bool mpeg2 : {true, false}) {
        PsMultiplexer multiplexer(mpeg2);
        for (std::size_t i = 0; i < std::size(Sources); ++i) {
            ASSERT_EQ(multiplexer.addStream({.codec = Sources[i].codec}), static_cast<int>(i + 1));
            for (std::size_t n = 0; n < streams[i].size(); ++n) {
                // Times begin at one second; picture 25 of a video stream gets 54,000,000. A whole
                // stream is pushed before the next one, so putting frames of different streams in
                // order of time is left to mux.
                const std::uint64_t time = Second + n * Second / static_cast<unsigned>(Sources[i].framesPerSecond);
                // Every tenth picture is marked as key, in step with -g 10 of the encoders.
                ASSERT_TRUE(
                    multiplexer.pushFrame(static_cast<int>(i + 1), frameAt(time, streams[i][n], i < 3 && n % 10 == 0)));
            }
        }
        std::vector<PsBlock> blocks;
        multiplexer.mux(blocks);
        // mux doesn't write the system header itself. It belongs right behind the first pack
        // header, which is block 0.
        blocks.insert(blocks.begin() + 1, PsBlock{multiplexer.getSystemHeader(), {}});
        const std::string stream = join(blocks);
        writeFile(folder / "packed.mpg", stream);
        std::string arguments = "-xerror -i '" + folder / "packed.mpg" + "'";
        for (const Source& source : Sources) {
            arguments += std::string(" -map 0:i:") + source.id + " -c copy -f " + source.format + " '" +
                         folder / "unpacked." + source.format + "'";
        }
        ffmpeg(arguments);

        std::map<std::string_view, std::string> read;
        PSPacketParser parser;
        ProgramFrame frame;
        Bytes input = bytesOf(stream.data(), stream.size());
        // Once the input is used up, read gives nothing and finish hands out the frames still
        // held, one per call, until none is left.
        while (parser.read(input, frame) || parser.finish(frame)) {
            read[frame.stream.codec].append(frame.bytes.begin(), frame.bytes.end());
        }
        for (const Source& source : Sources) {
            const std::string whole = readFile(folder / source.format);
            EXPECT_TRUE(readFile(folder / (std::string("unpacked.") + source.format)) == whole)
                << source.codec << " by ffmpeg, MPEG-" << 1 + mpeg2;
            // Only the joined bytes are compared, so where the parser cuts the frames plays no
            // part here.
            EXPECT_TRUE(read[source.codec] == whole) << source.codec << ", MPEG-" << 1 + mpeg2;
        }
    }
}

TEST(PsMultiplexer, CarriesPrivatePartsAndLanguages) {
    // An id above 0xFF names a part of the private stream: 0xBDC3 is part 0xC3 of stream 0xBD.
    // G711 gets a sound id of its own, 0xC0 and then 0xC1, unless a private part is asked for.
    const struct {
        const char* codec;
        std::uint16_t streamId;
        const char* language;
        std::uint16_t id;
        const char* toldLanguage;  // the map can't tell apart those of several private parts
        int encoderType;
    } streams[] = {
        {"7231", 0, "", 0xBD90, "", EncoderType::G7231},         {"G711", 0, "deu", 0xC0, "deu", EncoderType::G711A},
        {"G711", 0xBDC3, "eng", 0xBDC3, "", EncoderType::G711A}, {"spu ", 0, "", 0xBD20, "", EncoderType::NoEncoder},
        {"lpcm", 0, "", 0xBDA0, "", EncoderType::NoEncoder},     {"G711", 0, "eng", 0xC1, "eng", EncoderType::G711A},
        {"ogt ", 0, "", 0xBD70, "", EncoderType::NoEncoder},
    };
    for (const bool mpeg2 : {true, false}) {
        PsMultiplexer multiplexer(mpeg2);
        // Three bytes more than one packet can carry, so each frame has to be split and put
        // together again.
        const std::string bytes(PsMultiplexer::LongestPayload + 3, 'x');
        std::uint64_t time = 100 * Second;
        for (const auto& each : streams) {
            const int number =
                multiplexer.addStream({.codec = each.codec, .streamId = each.streamId, .language = each.language});
            // The time drops by a second before each use: the first stream gets 99 s, the seventh
            // 93 s. The order in time is thus the reverse of the order in which the streams were
            // added.
            ASSERT_TRUE(multiplexer.pushFrame(number, frameAt(time -= Second, bytes, true)));
        }
        std::vector<PsBlock> blocks;
        multiplexer.mux(blocks);
        const std::string stream = join(blocks);
        PSPacketParser parser;
        ProgramFrame frame;
        Bytes input = bytesOf(stream.data(), stream.size());
        std::size_t left = std::size(streams);
        // left is checked first, so that a surplus frame can't lead to an index below zero.
        while (left > 0 && (parser.read(input, frame) || parser.finish(frame))) {
            const auto& expected = streams[--left];  // the last has the earliest time
            EXPECT_EQ(frame.stream.streamId, expected.id);
            EXPECT_EQ(frame.stream.codec, expected.codec);
            EXPECT_EQ(frame.stream.language, expected.toldLanguage);
            EXPECT_TRUE(std::equal(frame.bytes.begin(), frame.bytes.end(), bytes.begin(), bytes.end()));
            AVData described;
            frame.describe(described);
            EXPECT_EQ(described.getEncoderType(), expected.encoderType);
        }
        EXPECT_EQ(left, 0u);
    }
}

TEST(PsMultiplexer, WritesEachHeaderAsTheStandardHasIt) {
    using namespace std::string_literals;
    PsMultiplexer multiplexer, old(false);
    for (PsMultiplexer* each : {&multiplexer, &old}) {
        each->addStream({.codec = "h264"});
        each->addStream({.codec = "a52 ", .language = "fra"});
        each->addStream({.codec = "7231"});
    }
    // The length 12 counts six fixed bytes and three for each entry. There are only two entries
    // for three streams, as both private ones share 0xBD.
    EXPECT_EQ(multiplexer.getSystemHeader(), "\0\0\1\xBB\0\x0C\x80\xFB\xF5\x08\x21\xFF\xE0\xE1\x90\xBD\xC0\x20"s);
    const std::string bytes = "frame";
    std::vector<PsBlock> blocks;
    multiplexer.pushFrame(1, frameAt(0, bytes, true));
    multiplexer.mux(blocks);
    ASSERT_EQ(blocks.size(), 3u);
    // The rate in the last bytes is 32,250 units of 50 bytes, or 1,612,500 bytes a second. The
    // system header above and the MPEG-1 pack header below hold the same number, shifted by other
    // marker bits.
    EXPECT_EQ(blocks[0].header, "\0\0\1\xBA\x44\0\4\0\4\1\1\xF7\xEB\xF8"s);
    // The map comes with a key frame; the plain frame further down gets none. Its length 28 is six
    // bytes of fixed fields, 18 of stream entries and four of checksum. The language adds six
    // bytes to its entry. The comparison stops after 30 bytes, just before the checksum.
    EXPECT_EQ(blocks[1].header.substr(0, 30),
              "\0\0\1\xBC\0\x1C\xE3\xFF\0\0\0\x12\x1B\xE0\0\0\6\xBD\0\6\x0A\4fra\0\6\xBD\0\0"s);
    // A CRC taken over data together with its own checksum comes to zero, so no expected value is
    // needed.
    EXPECT_EQ(Crc32Mpeg2::compute(blocks[1].header.data(), blocks[1].header.size()), 0u);
    blocks.clear();
    old.pushFrame(1, frameAt(0, bytes));
    old.mux(blocks);
    ASSERT_EQ(blocks.size(), 2u);
    EXPECT_EQ(blocks[0].header, "\0\0\1\xBA\x21\0\1\0\1\x80\xFB\xF5"s);
    // The length 15 is five bytes each for the two times and five for "frame". Both times are
    // written although they are equal.
    EXPECT_EQ(blocks[1].header, "\0\0\1\xE0\0\x0F\x31\0\1\0\1\x11\0\1\0\1"s);
}

TEST(PsMultiplexer, RefusesWhatItCannotTellApart) {
    PsMultiplexer multiplexer;
    const std::string bytes = "frame";
    EXPECT_EQ(multiplexer.addStream({.codec = "hevc"}), -1);
    EXPECT_EQ(multiplexer.addStream({.codec = "h264", .streamId = 0xC0}), -1);
    EXPECT_EQ(multiplexer.addStream({.codec = "ogt "}), 1);
    EXPECT_EQ(multiplexer.addStream({.codec = "ogt "}), -1) << "there is one id";
    // The refused stream used up no number, so counting goes on at 2. Seven streams are the limit
    // here, and the next h264 fails.
    for (int number = 2; number <= 7; ++number) EXPECT_EQ(multiplexer.addStream({.codec = "h264"}), number);
    EXPECT_EQ(multiplexer.addStream({.codec = "h264"}), -1);
    EXPECT_FALSE(multiplexer.pushFrame(0, frameAt(1, bytes)));
    EXPECT_FALSE(multiplexer.pushFrame(8, frameAt(1, bytes)));
    PsFrame never = frameAt(0, bytes);
    // A frame can't be decoded after it is shown, so a dts beyond the pts is refused.
    never.dts = 1;
    EXPECT_FALSE(multiplexer.pushFrame(1, never));
    // Clearing drops the streams as well: number 1 is unknown until a stream is added again, and
    // counting restarts at 1.
    multiplexer.clear();
    EXPECT_FALSE(multiplexer.pushFrame(1, frameAt(1, bytes)));
    EXPECT_EQ(multiplexer.addStream({.codec = "h264"}), 1);
}

}  // namespace vexcore
