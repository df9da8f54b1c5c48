/*
 * Checks the fixed heads that stand before media frames, byte by byte, and the classes that hold a
 * frame's bytes. packet() builds what a connection delivers: a packet head of 20 bytes, a frame
 * head of 50 and the bytes. The tests of the packet reader split such packets or spoil their
 * lengths and marks. Those of the frame classes check which bytes are owned, borrowed or gathered
 * from pieces.
 */
#include <gtest/gtest.h>

#include "base/text/Buffer.h"
#include "tests/vexcore/media/Clips.h"
#include "vexcore/AVData.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/QNAVFrameHead.h"
#include "vexcore/Results.h"
#include "vexcore/media/AVFrameInfoHead.h"
#include "vexcore/media/MediaPacketReader.h"

namespace vexcore {
namespace {

/// A packet as it comes over a media connection.
std::string packet(const std::string& bytes, int sequence) {
    AVData frame;
    frame.setSequenceId(static_cast<std::uint32_t>(sequence));
    frame.setTimeStamp(0x0102030405060708);
    frame.setImageHeight(0x1112);
    frame.setImageWidth(0x1314);
    frame.setBitRate(0x1516);
    frame.setDeviceId("0123456789ab");
    AVPacketHead head;
    // The packet's length counts the frame head too, so 5 bytes give 55.
    head.length = static_cast<std::uint32_t>(AVFrameInfoHead::Length + bytes.size());
    quenor::Buffer out;
    out.alloc(70);
    EXPECT_EQ(head.write(out), 0);
    EXPECT_TRUE(AVFrameInfoHead(frame, static_cast<std::uint32_t>(bytes.size())).write(out));
    EXPECT_EQ(head.write(out), -234) << "no room";
    return std::string(out.getData(), 70) + bytes;
}

}  // namespace

TEST(MediaPacketReader, TakesFramesInPiecesOfAnySize) {
    const std::string large(3'000'000, 'l');
    std::string stream;
    for (int i = 0; i < 10; ++i) stream += packet(i == 5 ? large : "frame", i);
    // 69 is one byte short of both heads, so a read ends inside them; 0 stands for steps of 777.
    for (const std::size_t size : {std::size_t{1}, std::size_t{69}, std::size_t{0}, stream.size()}) {
        MediaPacketReader reader(1000);
        AVData frame;
        int count = 0;
        std::size_t at = 0;
        // Steps of one byte take just the first five packets of 75 bytes, which leaves out the one
        // with 3'000'000 bytes.
        const std::string& input = size == 1 ? stream.substr(0, 75 * 5) : stream;
        while (true) {
            // next() is asked until it has nothing more, and only then is room() called;
            // received() has to follow the copy to tell how much came.
            const int result = reader.next(frame);
            if (result == 0) {
                EXPECT_EQ(frame.getSequenceId(), static_cast<std::uint32_t>(count));
                EXPECT_EQ(std::string(frame.getData(), static_cast<std::size_t>(frame.getDataLength())),
                          count == 5 ? large : "frame");
                ++count;
                continue;
            }
            ASSERT_EQ(result, Result::NothingReceived);
            if (at == input.size()) break;
            const std::span<char> room = reader.room();
            ASSERT_FALSE(room.empty());
            const std::size_t length = std::min({room.size(), size == 0 ? 777 : size, input.size() - at});
            input.copy(room.data(), length, at);
            reader.received(length);
            at += length;
        }
        EXPECT_EQ(count, size == 1 ? 5 : 10) << size;
    }
}

TEST(MediaPacketReader, RefusesWhatNoFrameCanBe) {
    const std::string good = packet("frame", 1);
    const struct {
        std::size_t at;
        char value;
    } faults[] = {{0, 0}, {47, 1}};
    // Byte 0 is the packet's mark. Byte 47 is the highest of the four in the frame's length, so a
    // 1 there makes 0x01000005, or 16'777'221 bytes.
    for (const auto& fault : faults) {  // no mark, more than 16 MB
        std::string bad = good;
        bad[fault.at] = fault.value;
        MediaPacketReader reader;
        bad.copy(reader.room().data(), bad.size());
        reader.received(bad.size());
        AVData frame;
        EXPECT_EQ(reader.next(frame), Result::DamagedHead) << fault.at;
    }
}

TEST(MediaPacketReader, EndsAFrameWhereItsOwnHeadSays) {
    for (const char told : {'\0', '\x7f'}) {
        std::string bytes = packet("frame", 1);
        // The low byte of the packet's length, truly 55. A reader going by 127 would run 72 bytes
        // into the next packet, and one going by 0 would stop before the frame.
        bytes[19] = told;  // as the packet's length
        bytes += packet("next", 2);
        MediaPacketReader reader;
        bytes.copy(reader.room().data(), bytes.size());
        reader.received(bytes.size());
        for (const std::string expected : {"frame", "next"}) {
            AVData frame;
            ASSERT_EQ(reader.next(frame), 0) << expected;
            EXPECT_EQ(std::string(frame.getData(), std::size_t(frame.getDataLength())), expected);
        }
    }
}

TEST(MediaPacketReader, GivesAPictureWhole) {
    for (const char told : {'\0', '\3', '\x7f'}) {
        std::string bytes = packet("picture", 1);
        // The low byte of the length in the frame head, truly 7. Going by it, as next() does, 3
        // would give just "pic"; nextPicture() has to give what came with the packet.
        bytes[50] = told;  // as its length
        MediaPacketReader reader;
        bytes.copy(reader.room().data(), bytes.size());
        reader.received(bytes.size());
        AVData picture;
        ASSERT_EQ(reader.nextPicture(picture), 0);
        EXPECT_EQ(std::string(picture.getData(), std::size_t(picture.getDataLength())), "picture");
    }
}

TEST(AVFrameInfoHead, StandsInNetworkOrder) {
    const std::string bytes = packet("", 9);
    // Without bytes behind the heads the packet tells a length of 0x32, the 50 bytes of the frame
    // head.
    EXPECT_EQ(bytes.substr(0, 20), std::string("\xFF\1\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\x32", 20));
    // Sequence number, time, two more bytes, then height before width, each number with its
    // highest byte first.
    EXPECT_EQ(bytes.substr(20, 18), std::string("\0\0\0\x9\1\2\3\4\5\6\7\x8\1\0\x11\x12\x13\x14", 18));
    // Ten of the twelve characters in the device id are kept, and zeros follow.
    EXPECT_EQ(bytes.substr(52), std::string("0123456789\0\0\0\0\0\0\0\0", 18));
    AVFrameInfoHead head;
    EXPECT_FALSE(head.read(bytesOf(bytes.data() + 20, 49)));
    AVPacketHead packetHead;
    EXPECT_EQ(packetHead.read(bytesOf(bytes.data(), 19)), -231);
    EXPECT_EQ(packetHead.read(Bytes()), -4);
}

TEST(QNAVFrameHead, ComesBackAsItWasWritten) {
    QNAVFrameHead head;
    head.setSequenceId(0x01020304);
    head.setTimeStamp(0x1112131415161718);
    head.setFrameLength(0x21222324);
    head.setBitRate(0x3132);
    head.setCheckNum(0x4142);
    char bytes[41] = {};
    // length goes in as the room and comes back as the bytes written. 39 is one too few, and
    // nothing is written then.
    int length = 39;
    EXPECT_FALSE(head.getFrameHead(bytes, length));
    EXPECT_EQ(bytes[0], 0);
    length = 41;
    ASSERT_TRUE(head.getFrameHead(bytes, length));
    EXPECT_EQ(length, QNAVFrameHead::getFrameHeadLength());
    // Behind the mark of ten characters stand 4, 8, 4 and 2 bytes, highest first: 0x21222324 reads
    // as !"#$ and 0x3132 as 12.
    EXPECT_EQ(std::string(bytes, 28), "q~u!e@no%r\1\2\3\4\x11\x12\x13\x14\x15\x16\x17\x18!\"#$12");
    // The check number is the last two bytes of the head; bytes[40] stays zero and ends the
    // string.
    EXPECT_EQ(std::string(bytes + 38), "AB");
    QNAVFrameHead read;
    ASSERT_TRUE(read.parseFrameHead(bytes, 40));
    EXPECT_EQ(read.getTimeStamp(), head.getTimeStamp());
    EXPECT_EQ(read.getCheckNum(), head.getCheckNum());
    // With a damaged mark the parse fails and the check number keeps the 7 set before.
    bytes[9] = 'x';
    head.setCheckNum(7);
    EXPECT_FALSE(head.parseFrameHead(bytes, 40));
    EXPECT_EQ(head.getCheckNum(), 7);
}

TEST(AVFrameData, NeverWritesToOrFreesBorrowedBytes) {
    char borrowed[] = "borrowed";
    AVFrameData frame;
    EXPECT_EQ(frame.getEncoderType(), 0);
    EXPECT_FALSE(frame.setData("x", 1)) << "no room yet";
    ASSERT_TRUE(frame.alloc(4));
    // Room is given once: a second alloc() is refused, and so are more than these 4 bytes.
    EXPECT_FALSE(frame.alloc(4));
    EXPECT_FALSE(frame.setData("12345", 5));
    ASSERT_TRUE(frame.setData("1234", 4));
    frame.setDataEx(borrowed, 8);
    EXPECT_EQ(frame.getData(), borrowed);
    {
        AVFrameData copy;
        // The copy points to the same borrowed bytes. They lie on the stack, so free() must let go
        // of them without giving them back to the heap.
        copy = frame;
        EXPECT_EQ(copy.getData(), borrowed);
        copy.free();
    }
    // The new bytes go to memory of the frame's own and not through the borrowed pointer.
    ASSERT_TRUE(frame.setData("abcd", 4));
    EXPECT_STREQ(borrowed, "borrowed");
    EXPECT_EQ(std::string(frame.getData(), 4), "abcd");
    EXPECT_FALSE(frame.setDeviceId(std::string(33, 'i').c_str()));
    EXPECT_TRUE(frame.setDeviceId(std::string(32, 'i').c_str()));
}

TEST(AVDataEX, GathersItsPieces) {
    const std::string bytes = "0123456789abcdefghijklmnopqrst";
    AVDataEX frame;
    EXPECT_EQ(frame.getEncoderType(), 255);
    EXPECT_FALSE(frame.setData({{bytes.data(), -1}}));
    ASSERT_TRUE(frame.setData({{bytes.data(), 10}, {bytes.data() + 10, 20}}));
    const char* place = nullptr;
    int index = -1;
    // An offset at the seam belongs to the end of the earlier piece: 10 gives piece 0 and 11 gives
    // piece 1. The total, 30, is still a place, but 31 isn't.
    const struct { int offset, index; } places[] = {{0, 0}, {10, 0}, {11, 1}, {30, 1}};
    for (const auto& each : places) {
        ASSERT_EQ(frame.getCurrentData(each.offset, place, index), 0);
        EXPECT_EQ(place, bytes.data() + each.offset);
        EXPECT_EQ(index, each.index);
    }
    EXPECT_EQ(frame.getCurrentData(31, place, index), -1);

    AVDataEX gathered;
    gathered.alloc(29);
    EXPECT_FALSE(gathered.copyData(frame));
    gathered.free();
    gathered.alloc(30);
    ASSERT_TRUE(gathered.copyData(frame));
    EXPECT_EQ(std::string(gathered.getDataEX(), 30), bytes);
    // The bytes are now one run, while the list of pieces stays and points into it.
    EXPECT_EQ(gathered.getData()[1].data, gathered.getDataEX() + 10);
    const AVDataEX copy = gathered;
    EXPECT_EQ(copy.getDataLength(), 30);
    // A copy tells the same length but has no gathered run to give.
    EXPECT_EQ(copy.getDataEX(), nullptr);
}

}  // namespace vexcore
