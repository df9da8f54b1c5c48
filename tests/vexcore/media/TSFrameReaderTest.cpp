/*
 * Feeds streams of lettered frames to TSFrameReader and compares the letters it gives back, then
 * checks the clock and the frame head that times and numbers come from. A frame is out only once
 * the next one has begun, so each stream ends with an extra key frame that just closes the one
 * before it. Time stamps change their unit on the way: a frame that enters FrameClock has ticks of
 * 90 kHz, one that leaves it has microseconds.
 */
#include "vexcore/media/TSFrameReader.h"

#include <gtest/gtest.h>

#include "tests/vexcore/media/Clips.h"
#include "tests/vexcore/media/OurStream.h"

namespace vexcore {
namespace {

// Inside this namespace the name hides the function outside, so the call has to say vexcore to
// reach it.
Bytes bytesOf(const std::string& text) { return vexcore::bytesOf(text.data(), text.size()); }

/// Three key frames, each with four pictures and a piece of sound behind it, and one that ends the last frame.
std::string makeStream(std::vector<KeyFramePlace>& places, std::size_t* lastBegin = nullptr) {
    OurStream ours;
    std::string stream;
    std::uint32_t number = 100;
    for (int group = 0; group < 4; ++group) {
        // The place is noted before the frame is packed, while the size of the stream is still the
        // offset where the frame will begin. A group has six frames, so the numbers are 100, 106,
        // 112 and 118.
        places.push_back({stream.size(), OurStream::Start + (number - 100) * 40'000, number});
        stream += ours.pack(true, 70'000);
        if (group == 3) break;
        for (int i = 0; i < 4; ++i) stream += ours.pack(false, 900);
        stream += ours.pack(false, 160, AVData::Audio);
        number += 6;
    }
    // Has to be read before the last place is dropped.
    if (lastBegin != nullptr) *lastBegin = places.back().begin;
    places.pop_back();  // the last frame isn't out
    return stream;
}

// Goes on until the given method returns something other than 0 and collects the first byte of
// each frame, so "agm" stands for frames 0, 6 and 12.
std::string walk(TSFrameReader& reader, int (IFrameReader::*next)(AVData*&)) {
    std::string numbers;
    AVData* frame = nullptr;
    while ((reader.*next)(frame) == 0) numbers += frame->getData()[0];
    return numbers;
}

}  // namespace

TEST(TSFrameReader, TellsWhereEachKeyFrameBegan) {
    std::vector<KeyFramePlace> expected;
    const std::string stream = makeStream(expected);
    // However the stream is cut, offsets count from its beginning and not from that of the piece.
    for (const std::size_t size : {std::size_t{1}, std::size_t{188}, std::size_t{0}, stream.size()}) {
        TSFrameReader reader;
        std::vector<KeyFramePlace> places;
        forEachPiece(stream, size, [&](Bytes piece) { reader.scanIndex(piece, places); });
        EXPECT_EQ(places, expected) << size;
    }
    // Reading can begin at each of them.
    for (const KeyFramePlace& place : expected) {
        TSFrameReader reader;
        const std::string rest = stream.substr(place.begin);
        ASSERT_EQ(reader.inputData(bytesOf(rest), true), 0);
        EXPECT_EQ(reader.getFirstSequenceId(), place.sequence);
        EXPECT_EQ(reader.getFirstTimeStamp(), place.time);
    }
}

TEST(TSFrameReader, WalksBothWays) {
    std::vector<KeyFramePlace> places;
    std::size_t lastBegin = 0;
    const std::string stream = makeStream(places, &lastBegin);
    TSFrameReader reader;
    ASSERT_EQ(reader.inputData(bytesOf(stream + "tail"), true), 0);
    EXPECT_EQ(reader.getTrailingBytes(), 4);
    // The tail covers the unfinished key frame and the four stray bytes. Taking it from the total
    // input gives the offset where that frame begins, the place to read from again.
    EXPECT_EQ(stream.size() + 4 - static_cast<std::size_t>(reader.getTailLength()), lastBegin);
    EXPECT_EQ(reader.getImageWidth(), 1920);
    // 18 frames are out, and three of them are sound.
    EXPECT_EQ(reader.getVideoFrameCount(), 15);
    EXPECT_EQ(walk(reader, &IFrameReader::nextFrame), "abcdefghijklmnopqr");
    // The walk forward ended standing on r, so the first step back gives q. The walk back ends
    // before a, which is why nextIFrame then begins with a itself.
    EXPECT_EQ(walk(reader, &IFrameReader::previousFrame), "qponmlkjihgfedcba");
    EXPECT_EQ(walk(reader, &IFrameReader::nextIFrame), "agm");
    reader.seekToEnd();
    EXPECT_EQ(walk(reader, &IFrameReader::previousVideoFrame), "qponmkjihgedcba");

    AVData* frame = nullptr;
    reader.seekToEnd();
    ASSERT_EQ(reader.previousIFrame(frame, true), 0);
    EXPECT_EQ(frame->getData()[0], 'm');
    // Asked with true, the reader gives m again; with false it goes on to g. restorePosition then
    // undoes that last move, and the frame after m follows.
    ASSERT_EQ(reader.previousIFrame(frame, true), 0);
    EXPECT_EQ(frame->getData()[0], 'm');
    ASSERT_EQ(reader.previousIFrame(frame, false), 0);
    EXPECT_EQ(frame->getData()[0], 'g');
    ASSERT_TRUE(reader.restorePosition());
    ASSERT_EQ(reader.nextFrame(frame), 0);
    EXPECT_EQ(frame->getData()[0], 'n');
}

TEST(TSFrameReader, FindsFramesByNumberAndTime) {
    std::vector<KeyFramePlace> places;
    const std::string stream = makeStream(places);
    TSFrameReader reader;
    ASSERT_EQ(reader.inputData(bytesOf(stream), true), 0);
    AVData* frame = nullptr;
    // Gives the letter of the frame found, or the error code as text.
    const auto found = [&](int result) {
        return result == 0 ? std::string(1, frame->getData()[0]) : std::to_string(result);
    };
    // Sound has no number of its own, so the pictures are counted on from each key frame.
    EXPECT_EQ(found(reader.findVideoFrameBySequence(103, frame, 1)), "d");
    // With 1 the search takes the next frame at or after the number, with 0 the last one at or
    // before it: around 103 the key frames are 106 and 100. Below the first number it returns -1,
    // beyond the last key frame, 112, it returns -2.
    EXPECT_EQ(found(reader.findIFrameBySequence(103, frame, 1)), "g");
    EXPECT_EQ(found(reader.findIFrameBySequence(103, frame, 0)), "a");
    EXPECT_EQ(found(reader.findIFrameBySequence(99, frame, 1)), "-1");
    EXPECT_EQ(found(reader.findIFrameBySequence(114, frame, 1)), "-2");
    // b lies at 40,000 microseconds and c at 80,000, so one microsecond past b is enough to make
    // the direction matter.
    EXPECT_EQ(found(reader.findVideoFrameByTime(OurStream::Start + 40'001, frame, 1)), "c");
    EXPECT_EQ(found(reader.findVideoFrameByTime(OurStream::Start + 40'001, frame, 0)), "b");
    EXPECT_EQ(found(reader.findVideoFrameByTime(OurStream::Start - 1, frame, 1)), "-1");
}

TEST(TSFrameReader, ReadsOnAsFarAsItIsAsked) {
    std::vector<KeyFramePlace> places;
    const std::string stream = makeStream(places);
    TSFrameReader reader;
    std::string numbers;
    // Rounded down to whole packets of 188 bytes. The cut need not fall between frames, so the
    // reader has to carry an unfinished frame over to the next input.
    const std::size_t half = stream.size() / 2 / 188 * 188;
    for (const std::string& part : {stream.substr(0, half), stream.substr(half)}) {
        reader.inputData(bytesOf(part), false);
        numbers += walk(reader, &IFrameReader::nextFrame);
    }
    EXPECT_EQ(numbers, "abcdefghijklmnopqr");
}

TEST(TSFrameReader, DropsWhatComesBeforeAnAskedTime) {
    std::vector<KeyFramePlace> places;
    const std::string stream = makeStream(places);
    TSFrameReader reader;
    // The limit is in microseconds of the stream's own clock, which has 33 bits of 90 kHz ticks
    // and starts over after about 26.5 hours. The time is turned into ticks, wrapped and turned
    // back. 240,000 microseconds are six frames, so g is the first one kept.
    reader.setSkipBefore((OurStream::Start + 240'000) / 100 * 9 % (1LL << 33) * 100 / 9);
    ASSERT_EQ(reader.inputData(bytesOf(stream), true), 0);
    EXPECT_EQ(walk(reader, &IFrameReader::nextFrame), "ghijklmnopqr");
}

TEST(FrameClock, ClosesGapsOnlyForWhoeverWatches) {
    for (const auto gaps : {FrameClock::Gaps::Closed, FrameClock::Gaps::Kept}) {
        FrameClock clock;
        AVData frame;
        frame.setESStreamType(AVData::Video);
        frame.setTimeStamp(0);
        // Until a frame with a head has come, ticks can't be tied to a time of day, and apply says
        // so with false.
        EXPECT_FALSE(clock.apply(frame, gaps)) << "nothing tells the time yet";

        FrameInfoHead head;
        head.timeStamp = OurStream::Start;
        head.frameRate = 25;
        head.sequenceId = 7;
        char bytes[FrameInfoHead::Length];
        writeFrameInfoHead(head, bytes);
        frame.setFrameType(AVData::IFrame);
        frame.setPrivateData(bytes, sizeof bytes);
        EXPECT_TRUE(clock.apply(frame, gaps));
        EXPECT_EQ(frame.getTimeStamp(), OurStream::Start);

        frame.setFrameType(AVData::PFrame);
        frame.setTimeStamp(360'000);  // four seconds later
        clock.apply(frame, gaps);
        // The gap is 360,000 ticks. Closed, it shrinks to one picture at the head's 25 a second;
        // kept, it stays at four seconds.
        const std::int64_t step = gaps == FrameClock::Gaps::Closed ? 40'000 : 4'000'000;
        EXPECT_EQ(frame.getTimeStamp(), OurStream::Start + step);
        EXPECT_EQ(frame.getSequenceId(), 8u);

        frame.setFrameType(AVData::IFrame);  // its head says an earlier time than the frame before had
        frame.setTimeStamp(363'600);
        clock.apply(frame, gaps);
        // The head still says Start, which would lead back in time. The frame gets one microsecond
        // more than the one before instead, so the times keep rising.
        EXPECT_EQ(frame.getTimeStamp(), OurStream::Start + step + 1);
    }
}

TEST(FrameInfoHead, TellsTimesOfClocksThatBeganIn1970) {
    for (const std::int64_t time : {3'600'000'000, OurStream::Start}) {
        FrameInfoHead head;
        head.setTime(time);
        // One tick of 90 kHz is about 11 microseconds, so a time that passes through ticks can't
        // come back exactly.
        EXPECT_NEAR(head.getTime(), time, 20);
    }
}

TEST(FrameInfoHead, StandsInAFixedForm) {
    FrameInfoHead head;
    // Each byte of the values is different, so a swapped byte or field would show. Numbers stand
    // with the lowest byte first: the sequence id from offset 2, height at 7 ahead of width at 9,
    // the bit rate from 12 and the time from 18.
    head.sequenceId = 0x01020304;
    head.imageFormatId = 5;
    head.imageHeight = 0x0607;
    head.imageWidth = 0x0809;
    head.frameRate = 10;
    head.bitRate = 0x0B0C;
    head.timeStamp = 0x0D0E;
    char bytes[FrameInfoHead::Length];
    writeFrameInfoHead(head, bytes);
    EXPECT_EQ(std::string(bytes, sizeof bytes),
              std::string("\0\0\4\3\2\1\5\7\6\x9\x8\xA\xC\xB\0\0\0\0\xE\xD\0\0\0\0\0\0\0\0", 28));
    FrameInfoHead read;
    ASSERT_TRUE(readFrameInfoHead(vexcore::bytesOf(bytes, sizeof bytes), read));
    EXPECT_EQ(read.imageWidth, head.imageWidth);
    EXPECT_EQ(read.timeStamp, head.timeStamp);
    // One byte short of the full length is refused.
    EXPECT_FALSE(readFrameInfoHead(vexcore::bytesOf(bytes, 27), read));

    // The field may hold either unit, and its size decides. This value, 7,300 days in
    // microseconds, is returned as it is, while 90,000 is taken as ticks and gives one second.
    read.timeStamp = 630'720'000'000'000;
    EXPECT_EQ(read.getTime(), 630'720'000'000'000);
    read.timeStamp = 90'000;
    EXPECT_EQ(read.getTime(), 1'000'000);
}

}  // namespace vexcore
