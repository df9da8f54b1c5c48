/*
 * Checks which stream numbers the packager gives, the bytes of the tables it writes, the texts it
 * carries and how it rewrites times in packed data. The tests that pack add a program first, then
 * a stream, and use the number addStreamEx() returned. What was packed goes back through the
 * unpackager or through timesOf(), which misses the last frame because the reader holds it until
 * another begins.
 */
#include "vexcore/MPEG_TS_Packager.h"

#include <gtest/gtest.h>

#include "tests/vexcore/media/Clips.h"
#include "tests/vexcore/media/OurStream.h"
#include "vexcore/MPEG_TS_Unpackager.h"
#include "vexcore/media/TransportReader.h"

namespace vexcore {
namespace {

using MPEG_TS::MPEG_TS_Packager;
using MPEG_TS::MPEG_TS_Unpackager;

/// The times of a stream's frames.
std::vector<std::uint64_t> timesOf(const std::string& stream) {
    TransportReader reader;
    TransportFrame frame;
    std::vector<std::uint64_t> times;
    for (Bytes input = bytesOf(stream.data(), stream.size()); reader.read(input, frame);) times.push_back(frame.time);
    return times;
}

}  // namespace

TEST(MPEG_TS_Packager, KeepsOneStreamOfAKind) {
    MPEG_TS_Packager packager(256);
    packager.addProgram(4096, "TS stream");
    EXPECT_EQ(packager.addStreamEx(4096, EncoderType::H264), 0x1011);
    EXPECT_EQ(packager.addStreamEx(4096, EncoderType::G7231), 0x1021);
    EXPECT_EQ(packager.addStreamEx(4096, EncoderType::H264), 0x1011);
    // Another video coding gets a new number and takes the place of the old one, which then packs
    // nothing.
    EXPECT_EQ(packager.addStreamEx(4096, EncoderType::MJPEG), 0x1012);
    EXPECT_EQ(packager.addStreamEx(4096, EncoderType::NoEncoder), MPEG_TS_Packager::NoStream);
    AVData frame;
    frame.setData("x", 1);
    EXPECT_EQ(packager.countPackets(0x1011, &frame), 0);
    EXPECT_EQ(packager.countPackets(0x1012, &frame), 1);
    // However often the type changes, each stream stays among those of its kind.
    for (int i = 0; i < 100; ++i) {
        // The bounds leave 15 numbers for 100 changes, so numbers have to be used again.
        const int pid = packager.addStreamEx(4096, i % 2 == 0 ? EncoderType::H264 : EncoderType::MJPEG);
        EXPECT_GT(pid, 0x1010);
        EXPECT_LT(pid, 0x1020);
    }
}

TEST(MPEG_TS_Packager, DescribesTheProgram) {
    MPEG_TS_Packager packager(256);
    packager.addProgram(4096, "TS stream");
    const unsigned short pid = packager.addStreamEx(4096, EncoderType::H264);
    AVData frame;
    frame.setFrameType(AVData::IFrame);
    frame.setData("x", 1);
    std::string packed(3 * 188, '\0');
    // One byte in a key frame takes three packets: the program table, the description of the
    // program and the frame itself.
    ASSERT_EQ(packager.countPackets(pid, &frame), 3);
    auto* bytes = reinterpret_cast<unsigned char*>(packed.data());
    ASSERT_EQ(packager.EStoTS_Packet(pid, bytes, &frame), 3);
    // Behind the mark come PID 0, a length of 13, the stream id 0x0100 = 256 and program 0x1000 =
    // 4096. The last four bytes are the checksum, compared with themselves and so left open.
    EXPECT_EQ(packed.substr(0, 21),
              std::string("\x47\x60\0\x10\0\0\xB0\x0D\1\0\xC3\0\0\x10\0\x10\0", 17) + packed.substr(17, 4));
    EXPECT_EQ(packed.substr(188, 8), std::string("\x47\x70\0\x10\0\2\x90\x20", 8)) << "32 bytes follow";

    MPEG_TS_Unpackager unpackager;
    int consumed = 0;
    EXPECT_FALSE(unpackager.checkProgramInfo());
    // Less than a packet isn't consumed. Three whole ones are, yet no frame comes out, as no other
    // has begun behind it.
    EXPECT_EQ(unpackager.parsePackets(bytes, 187, consumed, frame), 0);
    EXPECT_EQ(consumed, 0);
    EXPECT_EQ(unpackager.parsePackets(bytes, 564, consumed, frame), 0);
    EXPECT_EQ(consumed, 564);
    const MPEG_TS::ProgramInfo info = unpackager.getProgramInfo();
    EXPECT_TRUE(unpackager.checkProgramInfo());
    EXPECT_EQ(info.programNumber, 4096);
    EXPECT_EQ(info.PCR_PID, pid);
    EXPECT_EQ(info.programInfo, "TS stream");
    ASSERT_EQ(info.streams.size(), 1u);
    EXPECT_EQ(info.streams[0].streamName, "H.264");
    EXPECT_EQ(info.streams[0].encoderType, EncoderType::H264);
}

TEST(MPEG_TS_Packager, CarriesTextsBesideTheFrames) {
    MPEG_TS_Packager packager(256);
    packager.addProgram(1, "");
    const unsigned short pid = packager.addStreamEx(1, EncoderType::H264);
    AVData frame;
    frame.setFrameType(AVData::IFrame);
    frame.setData("x", 1);
    const std::string text(5000, 't');
    std::string packed(26 * 188, '\0');
    auto* bytes = reinterpret_cast<unsigned char*>(packed.data());
    ASSERT_EQ(packager.EStoTS_Packet(pid, bytes, &frame), 3);
    // The text is cut to 4093 bytes. With 184 bytes behind each packet's head, 22 packets would
    // hold 4048, so it takes 23.
    ASSERT_EQ(packager.PrivateDatatoTS_Packet(bytes + 3 * 188, text), 23);

    MPEG_TS_Unpackager reader, searcher;
    int consumed = 0;
    std::string found;
    reader.parsePackets(bytes, 26 * 188, consumed, frame);
    EXPECT_TRUE(reader.getPrivateData(found));
    EXPECT_EQ(found, text.substr(0, 4093));
    // A text is handed out once.
    EXPECT_FALSE(reader.getPrivateData(found));
    found.clear();
    EXPECT_TRUE(searcher.searchPrivateData(bytes, 26 * 188, consumed, found));
    EXPECT_EQ(found, text.substr(0, 4093));
    // These three packets hold just the tables and the frame; they are consumed although no text
    // is found.
    EXPECT_FALSE(searcher.searchPrivateData(bytes, 3 * 188, consumed, found));
    EXPECT_EQ(consumed, 3 * 188);
}

TEST(MPEG_TS_Packager, MovesTheTimesOfPackedFrames) {
    OurStream ours;
    std::string stream;
    for (int i = 0; i < 5; ++i) stream += ours.pack(i == 0, 1000, i == 3 ? AVData::Audio : AVData::Video);
    auto* bytes = reinterpret_cast<unsigned char*>(stream.data());
    const auto length = static_cast<unsigned>(stream.size());
    // The result is the time for a frame that would follow: 90'000 + 5 * 3600 = 108'000. The sound
    // counts like the pictures.
    EXPECT_EQ(MPEG_TS_Packager::adjustTimeStamp(bytes, length, 90'000), 90'000 + 5 * 3600);
    EXPECT_EQ(timesOf(stream), (std::vector<std::uint64_t>{90'000, 93'600, 97'200, 100'800}));

    // The clock begins anew at 33 bits.
    const std::uint64_t late = TimeMask - 3599;
    // The first frame stands 3600 ticks before the wrap, so the second gets 0. The result itself
    // isn't cut to 33 bits.
    EXPECT_EQ(MPEG_TS_Packager::adjustTimeStamp(bytes, length, late), static_cast<std::int64_t>(late + 5 * 3600));
    EXPECT_EQ(timesOf(stream), (std::vector<std::uint64_t>{late, 0, 3600, 7200}));
    EXPECT_EQ(MPEG_TS_Packager::adjustTimeStamp(bytes, length, 0), 5 * 3600);

    EXPECT_EQ(MPEG_TS_Packager::adjustTimeStamp(bytes, 100, 7), 7 + 3600) << "no whole packet";
    const struct {
        std::size_t at;
        char value;
        int result;
    } faults[] = {{2 * 188, 0, -1}, {2 * 188 + 3, 0x10, -2}, {2 * 188 + 5, 0, -3}, {3 * 188 - 1, 0, 0}};
    // Packet 2 is the first behind the two tables. Its mark, the bits that announce an adaptation
    // field and the flags of that field are each needed and have their own error; its last byte is
    // mere content.
    for (const auto& fault : faults) {
        std::string damaged = stream;
        damaged[fault.at] = fault.value;
        const std::int64_t result =
            MPEG_TS_Packager::adjustTimeStamp(reinterpret_cast<unsigned char*>(damaged.data()), length, 0);
        // min() turns a good result such as 18'000 into 0, so that one number tells good from bad.
        EXPECT_EQ(std::min<std::int64_t>(result, 0), fault.result);
    }
}

}  // namespace vexcore
