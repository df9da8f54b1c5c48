/*
 * Packs frames into transport packets and reads them back with our reader, and once with ffmpeg,
 * to check coding, length, times and content. fill() sets what describes a frame and the tests add
 * the bytes; pack() asks for the packed length and expects the packager to fill exactly that. As
 * the reader holds a frame until another begins, the tests either pack one more frame or end with
 * readLast().
 */
#include "vexcore/media/ESToTSPackager.h"

#include <gtest/gtest.h>

#include "tests/vexcore/media/Clips.h"
#include "vexcore/AVData.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/media/FrameInfoHead.h"
#include "vexcore/media/TransportReader.h"

namespace vexcore {
namespace {

constexpr std::int64_t Start = 1'700'000'000'000'000;

/// A video frame of that many bytes.
void fill(AVStreamDescription& frame, int number, bool key) {
    frame.setESStreamType(AVData::Video);
    frame.setFrameType(key ? AVData::IFrame : AVData::PFrame);
    frame.setSequenceId(static_cast<std::uint32_t>(number));
    // Frames stand 40'000 microseconds apart, which is 25 a second.
    frame.setTimeStamp(Start + number * 40'000);
}

std::string pack(ESToTSPackager& packager, const AVData& frame) {
    std::string packed(static_cast<std::size_t>(packager.getPackedLength(&frame)), '\0');
    EXPECT_EQ(packager.packageAVData(&frame, reinterpret_cast<unsigned char*>(packed.data()),
                                     static_cast<int>(packed.size())),
              static_cast<int>(packed.size()));
    return packed;
}

}  // namespace

TEST(ESToTSPackager, KnowsEachNumberOfACoding) {
    // Several numbers stand for one coding: 4 and 5 are read back as 1, 8 and 9 as 7.
    const struct { int encoder, told; } cases[] = {{0, 0}, {1, 1}, {4, 1}, {5, 1}, {7, 7}, {8, 7}, {9, 7}, {2, 2}};
    const std::string bytes(100, 'x');
    std::string packed;
    for (const auto& each : cases) {
        ESToTSPackager packager;
        packager.setVideoType(each.encoder);
        AVData frame, told;
        fill(frame, 0, true);
        frame.setData(bytes.data(), 100);
        packed = pack(packager, frame);
        TransportReader reader;
        TransportFrame read;
        Bytes input = bytesOf(packed.data(), packed.size());
        // With a single frame packed, read() finds no end for it. The call only takes in the
        // packets, so that readLast() can give the frame.
        reader.read(input, read);
        ASSERT_TRUE(reader.readLast(read)) << each.encoder;
        read.describe(told);
        EXPECT_EQ(told.getEncoderType(), each.told);
    }
}

TEST(ESToTSPackager, WritesWhatForeignPlayersRead) {
    const TempFolder folder;
    ffmpeg(clip("'" + folder / "source.ts" + "'"));
    const std::string source = readFile(folder / "source.ts");

    ESToTSPackager packager;
    packager.setVideoType(EncoderType::H264);
    TransportReader reader;
    TransportFrame frame;
    std::string packed;
    int number = 0;
    char head[FrameInfoHead::Length];
    for (Bytes input = bytesOf(source.data(), source.size()); reader.read(input, frame);) {
        AVData data;
        frame.describe(data);
        if (!data.isVideo()) continue;
        data.setTimeStamp(Start + number++ * 40'000);
        attachFrameInfoHead(data, head);
        packed += pack(packager, data);
    }
    writeFile(folder / "packed.ts", packed);

    std::vector<FrameMark> expected = probe(folder / "source.ts", "v");
    // The loop above doesn't ask for a last waiting picture, so only as many are compared as were
    // packed.
    expected.resize(static_cast<std::size_t>(number));
    for (int i = 0; i < number; ++i) {
        // Sizes, key marks and checksums stay as in the source. The times are the new ones: 40'000
        // microseconds * 9 / 100 = 3600 ticks of 90 kHz, cut to 33 bits.
        expected[static_cast<std::size_t>(i)].time = (Start / 100 * 9 + i * 3600) & TimeMask;
    }
    EXPECT_EQ(probe(folder / "packed.ts", "v"), expected);
    ffmpeg("-xerror -i '" + folder / "packed.ts" + "' -f null -");
}

TEST(ESToTSPackager, TellsTheExactLengthAndWritesNoByteBehindIt) {
    ESToTSPackager packager;
    packager.setVideoType(EncoderType::H264);
    const std::string bytes(70'000, 'x');
    char head[FrameInfoHead::Length];
    // Neighbours such as 127, 128 and 129 try the edges where stuffing or a further packet may
    // begin. 65'507 and 65'508 stand just below the 65'535 of a 16-bit PES length, and 70'000
    // exceeds it.
    for (int length : {0, 1, 127, 128, 129, 156, 157, 158, 311, 312, 340, 341, 1000, 65'507, 65'508, 70'000}) {
        for (const bool key : {false, true}) {
            AVData frame;
            fill(frame, 1, key);
            frame.setData(bytes.data(), length);
            attachFrameInfoHead(frame, head);
            const int packed = packager.getPackedLength(&frame);
            // The extra byte is a guard: it has to keep 0xAB when the room given is exactly the
            // length told.
            std::vector<unsigned char> out(static_cast<std::size_t>(packed) + 1, 0xAB);
            // One byte too little gives 0 and leaves the first byte alone, and the next try still
            // takes the length told before.
            ASSERT_EQ(packager.packageAVData(&frame, out.data(), packed - 1), 0);
            ASSERT_EQ(out[0], 0xAB);
            ASSERT_EQ(packager.packageAVData(&frame, out.data(), packed), packed) << length;
            ASSERT_EQ(out.back(), 0xAB);
            EXPECT_EQ(frame.getTimeStamp(), Start + 40'000);

            // What was written comes out again once the next frame begins.
            AVData next;
            fill(next, 2, true);
            next.setData(bytes.data(), 1);
            out.pop_back();
            std::string following;
            // The 1-byte frame in front comes out on the first read and the tested one on the
            // second, when the third begins. A length of 0 comes out too, as a frame without
            // bytes.
            for (const AVData* each : {&next, &frame, &next}) following += pack(packager, *each);
            TransportReader reader;
            TransportFrame read;
            Bytes input = bytesOf(following.data(), following.size());
            ASSERT_TRUE(reader.read(input, read));
            ASSERT_TRUE(reader.read(input, read));
            EXPECT_EQ(read.bytes.size(), static_cast<std::size_t>(length));
            EXPECT_EQ(read.randomAccess, key);
            // Both kinds of frame get a head attached, but only key frames carry it in the stream.
            EXPECT_EQ(read.privateData.size(), key ? FrameInfoHead::Length : 0);
        }
    }
}

TEST(ESToTSPackager, PacksFramesInPieces) {
    ESToTSPackager packager;
    packager.setVideoType(EncoderType::H264);
    std::string bytes;
    for (int i = 0; i < 5000; ++i) bytes += static_cast<char>(i * 7);
    AVDataEX frame;
    fill(frame, 1, true);
    // 10 + 0 + 190 + 4800 bytes are the 5000 in order, with an empty piece among them. The pattern
    // repeats after 256 bytes, so a piece swapped or left out would show.
    frame.setData({{bytes.data(), 10}, {bytes.data() + 10, 0}, {bytes.data() + 10, 190}, {bytes.data() + 200, 4800}});
    const int length = packager.getPackedLength(&frame);
    std::string packed(static_cast<std::size_t>(2 * length), '\0');
    auto* out = reinterpret_cast<unsigned char*>(packed.data());
    ASSERT_EQ(packager.packageAVDataEX(&frame, out, length), length);
    ASSERT_EQ(packager.packageAVDataEX(&frame, out + length, length), length);  // its begin ends the first one
    TransportReader reader;
    TransportFrame read;
    Bytes input = bytesOf(packed.data(), packed.size());
    ASSERT_TRUE(reader.read(input, read));
    EXPECT_EQ(std::string(read.bytes.begin(), read.bytes.end()), bytes);
}

TEST(ESToTSPackager, TakesNoSoundForPictures) {
    ESToTSPackager packager;
    packager.setVideoType(EncoderType::H264);
    packager.setAudioType(0);  // as some devices leave it
    AVData picture, sound, told;
    fill(picture, 0, true);
    picture.setData("picture", 7);
    sound.setESStreamType(AVData::Audio);
    sound.setData("sound", 5);
    const std::string packed = pack(packager, picture) + pack(packager, sound);
    TransportReader reader;
    TransportFrame frame;
    Bytes input = bytesOf(packed.data(), packed.size());
    ASSERT_TRUE(reader.read(input, frame));
    frame.describe(told);
    EXPECT_EQ(told.getEncoderType(), EncoderType::H264);
    // read() has to take in the rest before readLast() is asked, which the order of && ensures;
    // the sound is then the frame still waiting.
    ASSERT_TRUE(!reader.read(input, frame) && reader.readLast(frame));
    frame.describe(told);
    EXPECT_EQ(told.getESStreamType(), AVData::Audio);
    // An audio type of 0 comes back as G7231 and doesn't touch the coding of the picture.
    EXPECT_EQ(told.getEncoderType(), EncoderType::G7231);
}

TEST(ESToTSPackager, PacksNothingWithoutAStreamForIt) {
    ESToTSPackager packager;
    packager.setVideoType(EncoderType::H264);
    packager.setAudioType(EncoderType::NoEncoder);
    unsigned char out[1880];
    AVData sound;
    sound.setESStreamType(AVData::Audio);
    sound.setData("sound", 5);
    // NoEncoder leaves the sound without a stream, so nothing is written although there is room
    // for ten packets.
    EXPECT_EQ(packager.packageAVData(&sound, out, sizeof out), 0);
    packager.setAudioType(EncoderType::G711A);
    EXPECT_EQ(packager.packageAVData(&sound, out, sizeof out), 188);
    sound.setESStreamType(3);
    EXPECT_EQ(packager.packageAVData(&sound, out, sizeof out), 0);
}

}  // namespace vexcore
