/*
 * Checks the G.711, AMR and G.723.1 codecs against independent programs, known values and their
 * own framing rules. The lossless comparisons cover every code and every sample, while the lossy
 * codecs are judged by the loudness of a tone after coding and decoding. In all codec calls the
 * length goes in as the room in the output and comes back as the bytes written, so the tests set
 * it anew before a call that needs other room. Much of the rest is about input that ends within a
 * frame and output that is too small.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "platform/Process.h"
#include "tests/vexcore/media/Clips.h"
#include "vexcore/AMRCodec.h"
#include "vexcore/G711_ALAW_Codec.h"
#include "vexcore/G711_ULAW_Codec.h"
#include "vexcore/G7231Codec.h"
#include "vexcore/media/G711.h"

namespace vexcore {
namespace {

/// A tone of so many samples, 8,000 a second.
std::string tone(int samples) {
    std::string bytes;
    for (int i = 0; i < samples; ++i) {
        // A sine of 440 Hz with a peak of 8000, stored as 16-bit samples in the byte order of the
        // machine.
        const auto sample = static_cast<std::int16_t>(8000 * std::sin(i * 2 * M_PI * 440 / 8000));
        bytes.append(reinterpret_cast<const char*>(&sample), sizeof sample);
    }
    return bytes;
}

// The root mean square of 16-bit samples: two bytes make one sample, hence the factor 2. The tone
// with its peak of 8000 comes to about 5657. The sound mustn't be empty, or this divides by zero.
double energy(const std::string& sound) {
    double sum = 0;
    for (std::size_t at = 0; at + 2 <= sound.size(); at += 2) {
        std::int16_t sample = 0;
        std::memcpy(&sample, sound.data() + at, sizeof sample);
        sum += double{1} * sample * sample;
    }
    return std::sqrt(sum * 2 / static_cast<double>(sound.size()));
}

}  // namespace

TEST(G711, CodesEverySampleAsIndependentProgramsDo) {
    const TempFolder folder;
    std::string samples, codes;
    // The counter is an int because a 16-bit one could never pass 32767 and end the loop.
    for (int value = -32768; value <= 32767; ++value) {
        const auto sample = static_cast<std::int16_t>(value);
        samples.append(reinterpret_cast<const char*>(&sample), sizeof sample);
    }
    for (int code = 0; code < 256; ++code) codes += static_cast<char>(code);
    writeFile(folder / "samples", samples);
    writeFile(folder / "codes", codes);
    G711_ALAW_Codec aLaw;
    G711_ULAW_Codec uLaw;
    const struct {
        // ffmpeg and Python name the second law differently: "mulaw" is the format of the one, and
        // "ulaw" completes lin2ulaw of the other.
        const char *name, *python;
        IAudioCodec& codec;
    } laws[] = {{"alaw", "alaw", aLaw}, {"mulaw", "ulaw", uLaw}};
    for (const auto& law : laws) {
        const std::string format = law.name;
        ffmpeg("-f " + format + " -ar 8000 -i '" + folder / "codes" + "' -f s16le '" + folder / "decoded" + "'");
        std::string decoded(512, '\0');
        int length = 512;
        // Each code becomes one 16-bit sample, so 256 codes fill exactly 512 bytes.
        ASSERT_TRUE(law.codec.decode(codes.data(), 256, decoded.data(), length));
        EXPECT_EQ(length, 512);
        EXPECT_TRUE(decoded == readFile(folder / "decoded")) << format;

        std::string encoded(65536, '\0');
        length = 65536;
        ASSERT_TRUE(law.codec.encode(samples.data(), 131072, encoded.data(), length));
        EXPECT_EQ(length, 65536);
        const std::string script =
            "import audioop, sys; s = open(sys.argv[1], 'rb').read(); "
            "open(sys.argv[2], 'wb').write(audioop.lin2" +
            std::string(law.python) + "(s, 2))";
        // Needs a Python that has the audioop module. Its warnings are switched off, and the paths
        // go in as arguments, so the script needs no quoting of them.
        ASSERT_EQ(quenor::runProgram("python3", {"-W", "ignore", "-c", script, folder / "samples", folder / "encoded"}),
                  0);
        EXPECT_TRUE(encoded == readFile(folder / "encoded")) << format;
    }
}

TEST(G711, KeepsItsOwnRules) {
    const struct {
        int sample;
        int aLaw, uLaw;
    } codes[] = {{0, 0xD5, 0xFF}, {-1, 0x55, 0x7E}, {32767, 0xAA, 0x80}, {-32768, 0x2A, 0x00}};
    for (const auto& each : codes) {
        EXPECT_EQ(encodeALaw(static_cast<std::int16_t>(each.sample)), each.aLaw) << each.sample;
        EXPECT_EQ(encodeULaw(static_cast<std::int16_t>(each.sample)), each.uLaw) << each.sample;
    }
    G711_ALAW_Codec codec;
    // The sevens and the length of 4 must outlast all four refused calls, which shows that a
    // refusal writes nothing.
    char out[4] = {7, 7, 7, 7};
    int length = 4;
    EXPECT_FALSE(codec.encode("abc", 3, out, length)) << "half a sample";
    EXPECT_FALSE(codec.encode("abcd", -2, out, length));
    // Three codes would need six bytes, and there are four.
    EXPECT_FALSE(codec.decode("abc", 3, out, length)) << "no room";
    EXPECT_FALSE(codec.decode(nullptr, 1, out, length));
    EXPECT_EQ(length, 4);
    EXPECT_EQ(out[0], 7);
}

TEST(G711, TurnsOneLawIntoTheOtherAsTheStandardHasIt) {
    std::uint8_t uLaw[256], aLaw[256];
    for (unsigned code = 0; code < 256; ++code) {
        uLaw[code] = convertALawToULaw(static_cast<std::uint8_t>(code));
        aLaw[code] = convertULawToALaw(static_cast<std::uint8_t>(code));
        const int heard = decodeULaw(uLaw[code]), meant = decodeALaw(static_cast<std::uint8_t>(code));
        // The laws have different steps that widen with loudness, so the allowed error grows too:
        // 8 near silence, 108 for a sample of 1600.
        EXPECT_LE(std::abs(heard - meant), 8 + std::abs(meant) / 16) << code;
    }
    // What libspandsp 0.0.6 makes of all codes.
    EXPECT_EQ(adler32(uLaw), 0xC8A77D03u);
    EXPECT_EQ(adler32(aLaw), 0xEDE07F99u);
}

TEST(AMRCodec, CodesWholeFramesAndKeepsTheRest) {
    AMRCodec codec;
    const std::string sound = tone(1600);
    std::string coded(180, '\0');
    int length = 180;
    // A frame takes 160 samples, or 320 bytes, and is coded in 18. These 100 bytes make none, so
    // the call succeeds with nothing written and the codec keeps them.
    ASSERT_TRUE(codec.encode(sound.data(), 100, coded.data(), length));
    EXPECT_EQ(length, 0);
    length = 35;
    // With the kept 100 bytes these make two frames, which need 36 bytes of room. The refused call
    // mustn't keep its input, because the next one passes the same bytes again: 100 + 3100 are ten
    // frames, or 180 bytes.
    EXPECT_FALSE(codec.encode(sound.data() + 100, 540, coded.data(), length));
    length = 180;
    ASSERT_TRUE(codec.encode(sound.data() + 100, 3100, coded.data(), length));
    ASSERT_EQ(length, 180);
    EXPECT_EQ(coded[0], 0x1C);
    EXPECT_EQ(coded[18], 0x1C);

    std::string back(3200, '\0');
    length = 319;
    // One byte less than a decoded frame needs.
    EXPECT_FALSE(codec.decode(coded.data(), 18, back.data(), length));
    length = 3200;
    // Less than a whole frame decodes to nothing without being an error. The next call starts
    // again at the first byte and must still get all ten frames.
    ASSERT_TRUE(codec.decode(coded.data(), 17, back.data(), length));
    EXPECT_EQ(length, 0);
    length = 3200;
    ASSERT_TRUE(codec.decode(coded.data(), 180, back.data(), length));
    EXPECT_EQ(length, 3200);
    // The coding is lossy, so loudness is compared instead of samples. The first two frames, 640
    // bytes, are left out because the codec needs a moment to settle.
    EXPECT_NEAR(energy(back.substr(640)), energy(sound), 2000);

    // An independent decoder reads it too.
    const TempFolder folder;
    // These six characters are the file header that lets ffmpeg read the bare frames as an AMR
    // file.
    writeFile(folder / "sound.amr", "#!AMR\n" + coded);
    ffmpeg("-i '" + folder / "sound.amr" + "' -f s16le '" + folder / "decoded" + "'");
    EXPECT_NEAR(energy(readFile(folder / "decoded").substr(640)), energy(sound), 2000);
}

TEST(AMRCodec, SurvivesFramesOfEveryKind) {
    AMRCodec codec;
    std::string back(320, '\0');
    // Every possible first byte must be accepted, whatever kind of frame it announces. One decoder
    // takes them all in turn, so none may upset it for the next.
    for (int first = 0; first < 256; ++first) {
        const std::string frame = static_cast<char>(first) + std::string(17, '\x5A');
        int length = 320;
        EXPECT_TRUE(codec.decode(frame.data(), 18, back.data(), length));
    }
}

TEST(G7231Codec, CodesWholeFramesAndKeepsTheRest) {
    G7231Codec codec;
    const std::string sound = tone(2400);
    std::string coded(240, '\0');
    int length = 47;
    // A frame takes 240 samples, or 480 bytes, and is coded in 24. From 1000 bytes come two
    // frames, which need 48, one more than the room given.
    EXPECT_FALSE(codec.encode(sound.data(), 1000, coded.data(), length));
    length = 240;
    ASSERT_TRUE(codec.encode(sound.data(), 1000, coded.data(), length));
    EXPECT_EQ(length, 48);
    int more = 192;
    // The 40 bytes left from the call before and these 3800 make exactly eight frames, or 192
    // bytes.
    ASSERT_TRUE(codec.encode(sound.data() + 1000, 3800, coded.data() + 48, more));
    EXPECT_EQ(more, 192);
    // The two lowest bits of a frame's first byte tell its kind; 0 marks the one of 24 bytes.
    for (std::size_t at = 0; at < 240; at += 24) EXPECT_EQ(coded[at] & 3, 0);

    std::string back(4800, 'x');
    length = 4800;
    ASSERT_TRUE(codec.decode(coded.data(), 240, back.data(), length));
    EXPECT_EQ(length, 4800);
    EXPECT_NEAR(energy(back.substr(960)), energy(sound), 2000);
    length = 700;
    // Two frames would need 960 bytes. The call fails, yet it has decoded the first, and the
    // length says so.
    EXPECT_FALSE(codec.decode(coded.data(), 48, back.data(), length)) << "room for one frame";
    EXPECT_EQ(length, 480);
    length = 480;
    // A frame cut short gives a failure and a length of 0, but the output is overwritten with one
    // frame of silence in place of the sound from before.
    EXPECT_FALSE(codec.decode(coded.data(), 23, back.data(), length)) << "half a frame";
    EXPECT_EQ(length, 0);
    EXPECT_EQ(back.substr(0, 480), std::string(480, '\0'));
}

TEST(G7231Codec, DecodesFramesOfEveryKind) {
    G7231Codec codec;
    // One frame of each kind, 24, 20, 4 and 1 bytes long, beginning at 0, 24, 44 and 48. The first
    // byte of each holds its kind, and each decodes to 480 bytes, so the four give 1920.
    std::string frames(24 + 20 + 4 + 1, '\0'), back(1920, '\0');
    frames[24] = 1;
    frames[44] = 2;
    frames[48] = 3;
    int length = 1920;
    EXPECT_TRUE(codec.decode(frames.data(), static_cast<int>(frames.size()), back.data(), length));
    EXPECT_EQ(length, 1920);
}

}  // namespace vexcore
