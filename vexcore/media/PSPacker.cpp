#include "vexcore/media/PSPacker.h"

#include <algorithm>

#include "dictionary/engine/ByteFields.h"
#include "vexcore/AVData.h"
#include "vexcore/media/Crc32Mpeg2.h"
#include "vexcore/media/PesHeader.h"

namespace vexcore {

namespace {

constexpr std::uint8_t VideoId = 0xE0, AudioId = 0xC0;
constexpr std::uint64_t Second = 27'000'000;
constexpr std::size_t PackLength = 14, MapLength = 24;
constexpr std::size_t FirstHeadLength = 31, NextHeadLength = 9;  // the first packet also tells time and rates

std::size_t packetsFor(std::size_t length) {
    return std::max<std::size_t>((length + PSPacker::LongestPayload - 1) / PSPacker::LongestPayload, 1);
}

void writePackHeader(std::uint64_t ticks, std::uint32_t rate, std::uint8_t* out) {
    const std::uint64_t base = ticks / 300 & TimeMask, extension = ticks % 300;
    const std::uint64_t fields[] = {0,
                                    0,
                                    1,
                                    0xBA,
                                    0x44 | (base >> 27 & 0x38) | (base >> 28 & 0x03),
                                    base >> 20,
                                    0x04 | (base >> 12 & 0xF8) | (base >> 13 & 0x03),
                                    base >> 5,
                                    0x04 | (base << 3 & 0xF8) | (extension >> 7 & 0x03),
                                    extension << 1 | 1,
                                    rate >> 14,
                                    rate >> 6,
                                    rate << 2 | 3,
                                    0xF8};
    for (const std::uint64_t field : fields) *out++ = static_cast<std::uint8_t>(field);
}

/// Names the two streams. It is always the same.
const std::string& streamMap() {
    static const std::string map = [] {
        quenor::ByteWriter bytes;
        bytes.write<std::uint32_t>(0x000001BC).write<std::uint16_t>(MapLength - 6);
        bytes.write<std::uint8_t>(0xE0 | 2).write<std::uint8_t>(0xFF).write<std::uint16_t>(0).write<std::uint16_t>(8);
        bytes.write<std::uint8_t>(0x1B).write(VideoId).write<std::uint16_t>(0);
        bytes.write<std::uint8_t>(0x90).write(AudioId).write<std::uint16_t>(0);
        return bytes.write(Crc32Mpeg2::compute(bytes.bytes().data(), bytes.bytes().size())).bytes();
    }();
    return map;
}

std::uint8_t* writePacketHead(std::uint8_t id, bool first, std::size_t payload, std::uint64_t ticks,
                              const AVData& frame, std::uint8_t* out) {
    const std::size_t extra = first ? FirstHeadLength - NextHeadLength : 0;
    const std::size_t length = 3 + extra + payload;
    quenor::ByteWriter head;
    head.write<std::uint32_t>(0x00000100u | id).write(static_cast<std::uint16_t>(length));
    head.write<std::uint8_t>(0x80).write<std::uint8_t>(first ? 0x81 : 0).write(static_cast<std::uint8_t>(extra));
    if (first) {
        std::uint8_t time[5];
        writePesTime(time, 2, ticks / 300);
        head.writeBytes({reinterpret_cast<const char*>(time), sizeof time}).write<std::uint8_t>(0x8E);
        head.write(frame.getTimeStamp()).write<std::int32_t>(frame.getBitRate());
        head.write(static_cast<std::uint8_t>(frame.getFrameRate())).writeBytes("\xFF\xFF\xFF");
    }
    return std::copy(head.bytes().begin(), head.bytes().end(), out);
}

}  // namespace

int PSPacker::pack(const AVData& frame, char* out, int outCapacity, int& written) {
    if (out == nullptr) return -4;
    if (outCapacity < frame.getDataLength()) return -2;
    const bool video = frame.isVideo(), key = frame.isKeyFrame();
    if (!video && frame.getESStreamType() != AVData::Audio) return 0;
    if (video && !key && !videoStarted_) return 0;

    const auto length = static_cast<std::size_t>(frame.getDataLength());
    const std::size_t packets = packetsFor(length);
    const std::size_t headers = (video ? PackLength : 0) + (key ? MapLength : 0);
    const std::size_t total = headers + FirstHeadLength + (packets - 1) * NextHeadLength + length;
    if (total > static_cast<std::size_t>(outCapacity)) return -2;

    const std::int64_t time = frame.getTimeStamp();
    if (!clock_) clock_ = Clock{time, time};
    const std::int64_t elapsed = (video ? time : clock_->previous) - clock_->first;
    clock_->previous = time;
    videoStarted_ = videoStarted_ || key;
    const std::uint64_t ticks = static_cast<std::uint64_t>(std::max<std::int64_t>(elapsed, 0)) * 27;

    measure(ticks, total);
    auto* end = reinterpret_cast<std::uint8_t*>(out);
    if (video) {
        writePackHeader(ticks, rateBound_, end);
        end += PackLength;
    }
    if (key) end = std::copy(streamMap().begin(), streamMap().end(), end);
    Bytes left = bytesOf(frame.getData(), length);
    for (std::size_t i = 0; i < packets; ++i) {
        const Bytes payload = left.first(std::min(left.size(), LongestPayload));
        end = writePacketHead(video ? VideoId : AudioId, i == 0, payload.size(), ticks, frame, end);
        end = std::copy(payload.begin(), payload.end(), end);
        left = left.subspan(payload.size());
    }
    written += static_cast<int>(total);
    return 0;
}

/// The rate is what the last whole second took, in units of 50 bytes a second.
void PSPacker::measure(std::uint64_t ticks, std::size_t length) {
    constexpr std::uint64_t MostRate = (1 << 22) - 1;
    if (windowBytes_ == 0) windowStart_ = ticks;
    if (windowBytes_ != 0 && ticks > windowStart_ + Second) {
        rateBound_ = static_cast<std::uint32_t>(std::clamp<std::uint64_t>(windowBytes_ / 50, 1, MostRate));
        windowBytes_ = 0;
        windowStart_ = ticks;
    }
    windowBytes_ += length;
}

}  // namespace vexcore
