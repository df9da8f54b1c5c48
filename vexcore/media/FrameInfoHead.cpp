/*
 * Converts the head of a key frame between a struct, its bytes in a stream and the description of
 * a frame. Writing and reading share forEachField, so the order of the fields is set in one place.
 * attachFrameInfoHead goes from frame to bytes and stores the time with setTime; on the way back
 * getTime finds out which unit was stored.
 */
#include "vexcore/media/FrameInfoHead.h"

#include <type_traits>

#include "platform/TimeUnits.h"
#include "vexcore/AVDescription.h"
#include "vexcore/media/PesHeader.h"

namespace vexcore {

namespace {

// Separates the two units of timeStamp: from 7300 days on a value counts microseconds, below that
// ticks.
constexpr std::int64_t EarliestMicroseconds = 7300 * quenor::MicrosecondsPerDay;

/// Goes through the fields in the order in which they travel.
template <typename Head, typename Field>
void forEachField(Head& info, Field&& field) {
    // The fields take 2 + 4 + 1 + 2 + 2 + 1 + 2 + 4 + 8 = 26 bytes, without padding. Moving,
    // adding or resizing one changes the format in both directions.
    field(info.headFlag);
    field(info.sequenceId);
    field(info.imageFormatId);
    field(info.imageHeight);
    field(info.imageWidth);
    field(info.frameRate);
    field(info.bitRate);
    field(info.reserved1);
    field(info.reserved2);
    field(info.reserved3);
    field(info.reserved4);
    field(info.timeStamp);
}

}  // namespace

void FrameInfoHead::describe(AVDescription& frame) const {
    frame.setSequenceId(sequenceId);
    frame.setImageFormatId(imageFormatId);
    frame.setImageHeight(imageHeight);
    frame.setImageWidth(imageWidth);
    frame.setFrameRate(frameRate);
    frame.setBitRate(bitRate);
}

std::int64_t FrameInfoHead::getTime() const {
    if (timeStamp < 0) return 0;
    return timeStamp >= EarliestMicroseconds ? timeStamp : ticksToMicroseconds(timeStamp);
}

void FrameInfoHead::setTime(std::int64_t microseconds) {
    // 1,000,000 microseconds are stored as 90,000 ticks, which getTime recognizes by their size.
    // Large positive values take the other branch, so they can't overflow the product.
    timeStamp = microseconds >= EarliestMicroseconds ? microseconds : microseconds * 9 / 100;
}

// The least significant byte comes first.
void writeFrameInfoHead(const FrameInfoHead& info, char* buffer) {
    forEachField(info, [&](auto value) {
        const auto bits = static_cast<std::uint64_t>(value);
        for (std::size_t i = 0; i < sizeof value; ++i) *buffer++ = static_cast<char>(bits >> (8 * i));
    });
    // The lambda has moved buffer on by 26 bytes; these two zeros fill it up to Length.
    buffer[0] = buffer[1] = 0;
}

void readFrameInfoHead(const unsigned char* buffer, FrameInfoHead& info) {
    forEachField(info, [&](auto& value) {
        std::uint64_t bits = 0;
        for (std::size_t i = 0; i < sizeof value; ++i) bits |= std::uint64_t{*buffer++} << (8 * i);
        value = static_cast<std::remove_reference_t<decltype(value)>>(bits);
    });
}

bool readFrameInfoHead(Bytes privateData, FrameInfoHead& info) {
    constexpr std::size_t OldLength = 40;
    // Private data that are too short leave info as it was.
    if (privateData.size() < FrameInfoHead::Length) return false;
    readFrameInfoHead(privateData.data(), info);
    if (privateData.size() != OldLength) return true;
    // Old devices send the record as it lies in their memory, and without a time.
    const auto number = [&](std::size_t at, int length) {
        // Goes from the last byte to the first, so that the lowest address ends up least
        // significant: the bytes 80 07 give 0x0780, which is 1920.
        std::uint32_t value = 0;
        while (length-- > 0) value = value << 8 | privateData[at + static_cast<std::size_t>(length)];
        return value;
    };
    // Clears what the packed reading above made of these 40 bytes. timeStamp stays 0, so getTime
    // reports no time and FrameClock takes the stream's.
    info = FrameInfoHead();
    info.sequenceId = number(4, 4);
    info.imageFormatId = static_cast<std::uint8_t>(number(8, 1));
    info.imageHeight = static_cast<std::uint16_t>(number(10, 2));
    info.imageWidth = static_cast<std::uint16_t>(number(12, 2));
    info.frameRate = static_cast<std::uint8_t>(number(14, 1));
    info.bitRate = static_cast<std::uint16_t>(number(16, 2));
    return true;
}

void attachFrameInfoHead(AVStreamDescription& frame, char (&buffer)[FrameInfoHead::Length]) {
    if (!frame.isKeyFrame()) {
        frame.setPrivateData(nullptr, 0);
        return;
    }
    FrameInfoHead info;
    info.sequenceId = frame.getSequenceId();
    info.imageFormatId = static_cast<std::uint8_t>(frame.getImageFormatId());
    info.imageHeight = static_cast<std::uint16_t>(frame.getImageHeight());
    info.imageWidth = static_cast<std::uint16_t>(frame.getImageWidth());
    info.frameRate = static_cast<std::uint8_t>(frame.getFrameRate());
    info.bitRate = static_cast<std::uint16_t>(frame.getBitRate());
    info.setTime(frame.getTimeStamp());
    writeFrameInfoHead(info, buffer);
    frame.setPrivateData(buffer, FrameInfoHead::Length);
}

}  // namespace vexcore
