/*
 * Damages streams in known and in random ways and checks what the readers still give. The
 * transport tests pack numbered frames, spoil some bytes and let readOurs() recognise a frame by
 * its time and compare its content, so a test has only to count the numbers. The last frame stays
 * in the reader until another begins, which is why the counts start from one less than was packed.
 * Program streams come from two packers and a sample file and meet random damage only.
 */
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "tests/TestFolder.h"
#include "tests/vexcore/media/Clips.h"
#include "tests/vexcore/media/OurStream.h"
#include "vexcore/media/KeyFrameGate.h"
#include "vexcore/media/PSPacker.h"
#include "vexcore/media/PSPacketParser.h"
#include "vexcore/media/TSFrameReader.h"

namespace vexcore {
namespace {

constexpr int Frames = 60;

std::string ourStream() {
    OurStream ours;
    std::string stream;
    for (int i = 0; i < Frames; ++i) stream += ours.pack(i % 10 == 0, i % 10 == 0 ? 90'000 : 3000 + i);
    return stream;
}

// Has to follow the lengths packed in ourStream(), because readOurs() builds the expected bytes
// from it.
int lengthOfFrame(int number) { return number % 10 == 0 ? 90'000 : 3000 + number; }

/// The numbers of the frames that come out; each must be whole and right.
std::set<int> readOurs(const std::string& stream, std::size_t pieceSize = 0) {
    std::set<int> numbers;
    TransportReader reader;
    TransportFrame frame;
    forEachPiece(stream, pieceSize, [&](Bytes piece) {
        while (reader.read(piece, frame)) {
            // Start / 100 * 9 turns microseconds into ticks of 90 kHz, and 3600 ticks are the 40
            // ms between two frames, so a time 7200 ticks behind the start is frame 2. Adding 2^33
            // before subtracting keeps the unsigned difference from falling below zero when the
            // 33-bit clock has wrapped.
            const int number = static_cast<int>((frame.time + (1ULL << 33) - OurStream::Start / 100 * 9 % (1LL << 33)) %
                                                (1ULL << 33) / 3600);
            numbers.insert(number);
            const std::string bytes(frame.bytes.begin(), frame.bytes.end());
            EXPECT_EQ(bytes, std::string(static_cast<std::size_t>(lengthOfFrame(number)),
                                         static_cast<char>('a' + number % 26)));
        }
    });
    return numbers;
}

}  // namespace

TEST(DamagedStreams, LoseTheFramesThatAreHitAndNoOther) {
    const std::string stream = ourStream();
    const std::size_t packets = stream.size() / 188;
    ASSERT_EQ(readOurs(stream).size(), Frames - 1u);
    std::minstd_rand random(3);
    for (int round = 0; round < 40; ++round) {
        // From a third on, so that what follows is long enough to find the packets again.
        const std::size_t at = 188 * (packets / 3 + random() % (packets / 4));
        // The place is the first byte of a packet between a third and seven twelfths of the
        // stream, and each of the four copies gets one fault there.
        std::string lost = stream, swapped = stream, cut = stream, marked = stream;
        lost.erase(at, 188);
        swapped.replace(at, 188, stream, at + 188, 188).replace(at + 188, 188, stream, at, 188);
        // Taking out 1 to 187 bytes, never a whole 188, shifts the later packets off their old
        // grid, so the reader has to find the packet marks anew.
        cut.erase(at + 50, 1 + random() % 187);
        marked[at] = 0;
        for (const std::string* damaged : {&lost, &swapped, &cut, &marked}) {
            // 57 of 60: besides the waiting last frame two may go, as a fault can touch the end of
            // one frame and the start of the next.
            EXPECT_GE(readOurs(*damaged).size(), Frames - 3u) << "round " << round;
        }
    }
}

TEST(DamagedStreams, FramesThatLieAboutTheirLengthAreDropped) {
    OurStream ours;
    std::string stream = ours.pack(true, 1000), next = ours.pack(false, 1000);
    const std::size_t length = next.find(std::string("\0\0\1\xE0", 4)) + 4;
    // The two bytes behind the video start code hold the PES length. Raising the low one makes
    // frame b claim one byte more than it has.
    ++next[length + 1];
    stream += next;
    for (int i = 0; i < 2; ++i) stream += ours.pack(false, 1000);
    TransportReader reader;
    TransportFrame frame;
    Bytes input = bytesOf(stream.data(), stream.size());
    std::string numbers;
    while (reader.read(input, frame)) numbers += static_cast<char>(frame.bytes[0]);
    // a comes out when b begins, b is dropped, c comes out when d begins, and d still waits.
    EXPECT_EQ(numbers, "ac");
}

TEST(DamagedStreams, FramesThatAreTooLargeAreDropped) {
    const int limit = static_cast<int>(GrowingBytes::Limit);
    OurStream ours;
    std::string stream;
    // The second frame reaches the limit itself and is dropped. The third shows that the reader
    // goes on, and the last one is there to push it out.
    for (const int length : {limit - 1000, limit, 1000, 1000}) stream += ours.pack(true, length);
    TransportReader reader;
    TransportFrame frame;
    std::string numbers;
    forEachPiece(stream, 1 << 20, [&](Bytes piece) {
        while (reader.read(piece, frame)) numbers += static_cast<char>(frame.bytes[0]);
    });
    EXPECT_EQ(numbers, "ac");
    EXPECT_LE(reader.capacity(), GrowingBytes::Limit);
}

TEST(DamagedStreams, TablesThatAnnounceMoreThanTheyHoldAreNotBelieved) {
    std::string stream = ourStream();
    ASSERT_EQ(stream[188 + 5], 2) << "the description of the program";
    // The low four bits of this byte are the top of the 12-bit section length, which becomes at
    // least 0xF00, or 3840 bytes, in a packet of 188.
    stream[188 + 6] = static_cast<char>(stream[188 + 6] | 0x0F);
    const std::set<int> numbers = readOurs(stream);
    // Frames 0 to 9 are lost because nothing describes their stream; the tables come again with
    // key frame 10.
    EXPECT_EQ(numbers.size(), Frames - 1u - 10u);
    EXPECT_EQ(*numbers.begin(), 10) << "the next description holds";
}

TEST(KeyFrameGate, OpensWithAKeyFrame) {
    KeyFrameGate gate;
    AVData picture, key;
    picture.setESStreamType(AVData::Video);
    picture.setFrameType(AVData::PFrame);
    key.setESStreamType(AVData::Video);
    key.setFrameType(AVData::IFrame);
    EXPECT_FALSE(gate.lets(picture));
    EXPECT_TRUE(gate.lets(key));
    EXPECT_TRUE(gate.lets(picture));
    gate.close();
    EXPECT_FALSE(gate.lets(picture));
}

namespace {

/// Whatever program streams may hold: what we pack, what we could, and a foreign one.
std::string programStreams() {
    std::string program;
    PSPacker packer;
    for (int i = 0; i < 20; ++i) {
        // Frames 0, 5, 10 and 15 are longer than the 65'535 bytes a PES length can tell, and frame
        // 5 is sound as well.
        const std::string bytes(static_cast<std::size_t>(i % 5 == 0 ? 70'000 : 700), 'p');
        const bool isSound = i % 3 == 2;
        AVData frame;
        frame.setESStreamType(isSound ? AVData::Audio : AVData::Video);
        frame.setEncoderType(isSound ? EncoderType::G711A : EncoderType::H264);
        frame.setFrameType(i % 5 == 0 ? AVData::IFrame : AVData::PFrame);
        frame.setData(bytes.data(), static_cast<int>(bytes.size()));
        std::string out(bytes.size() + 1000, '\0');
        int written = 0;
        packer.pack(frame, out.data(), static_cast<int>(out.size()), written);
        EXPECT_GT(written, frame.getDataLength());
        program += out.substr(0, static_cast<std::size_t>(written));
    }
    for (const bool mpeg2 : {true, false}) {
        PsMultiplexer multiplexer(mpeg2);
        for (const char* codec : {"mpgv", "mp4v", "a52 ", "G711"}) {
            const int stream = multiplexer.addStream({.codec = codec, .language = "deu"});
            const std::string bytes = std::string("\0\0\1\xB3more\0\0\1\0\0\x0F", 14) + std::string(900, 'p');
            PsFrame frame;
            frame.payload = bytesOf(bytes.data(), bytes.size());
            frame.key = true;
            std::vector<PsBlock> blocks;
            for (int i = 0; i < 10; ++i) multiplexer.pushFrame(stream, frame);
            multiplexer.mux(blocks);
            for (const PsBlock& block : blocks) {
                program += block.header + std::string(block.payload.begin(), block.payload.end());
            }
        }
    }
    return program + readFile(testFolder() + "/vexcore/media/gstreamer.mpg");
}

std::string damage(std::string stream, std::minstd_rand& random) {
    for (unsigned i = random() % 40; i > 0; --i) {
        // Needs a string that can't run empty: 39 faults take out at most 39 * 399 = 15'561 bytes,
        // and the inputs hold 200'000 or more.
        const std::size_t at = random() % stream.size();
        switch (random() % 4) {
            case 0:
                stream[at] = static_cast<char>(random());
                break;
            case 1:
                stream[at] = static_cast<char>(stream[at] ^ 1 << random() % 8);
                break;
            case 2:
                stream.erase(at, random() % 400);
                break;
            default:
                stream.insert(at, stream.substr(random() % stream.size(), random() % 400));
        }
    }
    return stream;
}

}  // namespace

TEST(DamagedStreams, NoBytesDoHarm) {
    const std::string transport = ourStream().substr(0, 200'000), program = programStreams();
    std::minstd_rand random(11);
    // Reading each byte that came out lets the sanitizer see where it lies.
    std::uint32_t sum = 0;
    for (int round = 0; round < 100; ++round) {
        TSFrameReader frames, whole;
        TransportFrame frame;
        AVData data;
        const std::string damaged = damage(transport, random);
        forEachPiece(damaged, 0, [&](Bytes piece) {
            while (frames.take(piece, data)) {
                sum += adler32(bytesOf(data.getData(), static_cast<std::size_t>(data.getDataLength())));
            }
        });
        whole.inputData(bytesOf(damaged.data(), damaged.size()), true);
        std::string moved = damaged;
        MPEG_TS::MPEG_TS_Packager::adjustTimeStamp(reinterpret_cast<unsigned char*>(moved.data()),
                                                   static_cast<unsigned>(moved.size()), 1);
        PSPacketParser parser;
        ProgramFrame picture;
        forEachPiece(damage(program, random), 0, [&](Bytes piece) {
            while (parser.read(piece, picture)) sum += adler32(picture.bytes) + adler32(picture.packets);
        });
        while (parser.finish(picture)) sum += adler32(picture.bytes) + adler32(picture.packets);
    }
    // Using the sum keeps the compiler from dropping the reads.
    RecordProperty("sum", static_cast<int>(sum & 0xFFFF));
}

}  // namespace vexcore
