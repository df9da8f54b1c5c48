/*
 * Turns RTP and RTCP packets into bytes and back, most significant byte first. Both directions
 * rest on numberAt() and append(); numberAt() checks no bounds, so the readers compare sizes
 * before they call it. An RTCP datagram is a chain of reports: appendReport() fills in each length
 * once the body is there, and readRtcp() walks the chain by these lengths, handing over one sender
 * at a time.
 */
#include "base/net/RtpPackets.h"

#include <concepts>

namespace quenor {
namespace {

constexpr unsigned version = 2;
constexpr std::size_t wordLength = 4;
enum ReportType : std::uint8_t { senderReport = 200, receiverReport = 201, description = 202, goodbye = 203 };

template <std::unsigned_integral Number>
Number numberAt(std::string_view bytes, std::size_t at) {
    Number number = 0;
    for (std::size_t i = 0; i < sizeof(Number); ++i) {
        // Without the cast to unsigned char, a byte such as 0xFF could be negative and overwrite
        // the higher bits.
        number = static_cast<Number>(std::uint64_t{number} << 8 | static_cast<unsigned char>(bytes[at + i]));
    }
    return number;
}

template <std::unsigned_integral Number>
void append(std::string& bytes, Number number) {
    // The multiplication comes before the shift: 0x1234 is shifted by 8, then by 0, which appends
    // 0x12 and 0x34.
    for (std::size_t left = sizeof(Number); left > 0;) bytes += static_cast<char>(number >> 8 * --left);
}

// Adds zeros up to a multiple of four: 13 bytes become 16, and 16 stay. It counts from the start
// of the string, so whatever is filled has to begin at a whole word.
void fillWord(std::string& bytes) { bytes.resize((bytes.size() + wordLength - 1) / wordLength * wordLength); }

// One report of a datagram: its length is written last.
template <class Body>
void appendReport(std::string& bytes, std::size_t count, ReportType type, Body body) {
    const std::size_t begin = bytes.size();
    // The count has the five low bits of this byte; more than 31 would spill into the bits above.
    append(bytes, static_cast<std::uint8_t>(version << 6 | count));
    append(bytes, std::uint8_t{type});
    append(bytes, std::uint16_t{0});
    body();
    fillWord(bytes);
    // The first word isn't counted: a receiver report with one block has 4 + 4 + 24 = 32 bytes, so
    // its 8 words are written as 7.
    const std::size_t words = (bytes.size() - begin) / wordLength - 1;
    bytes[begin + 2] = static_cast<char>(words >> 8);
    bytes[begin + 3] = static_cast<char>(words);
}

void appendBlock(std::string& bytes, const RtcpBlock& block) {
    append(bytes, block.source);
    // The loss may be negative, when duplicates came. The mask keeps its low three bytes, so that
    // -1 becomes 0xFFFFFF and doesn't touch the fraction above.
    append(bytes,
           static_cast<std::uint32_t>(block.fractionLost) << 24 | (static_cast<std::uint32_t>(block.lost) & 0xFFFFFF));
    append(bytes, block.highestSequence);
    append(bytes, block.jitter);
    append(bytes, block.lastReport);
    append(bytes, block.delay);
}

}  // namespace

std::optional<RtpPacket> readRtp(std::string_view datagram) {
    constexpr std::size_t headLength = 12;
    if (datagram.size() < headLength) return std::nullopt;
    const auto first = numberAt<std::uint8_t>(datagram, 0), second = numberAt<std::uint8_t>(datagram, 1);
    if (first >> 6 != version) return std::nullopt;
    RtpPacket packet;
    packet.marker = second >> 7;
    packet.payloadType = second & 0x7F;
    packet.sequence = numberAt<std::uint16_t>(datagram, 2);
    packet.timestamp = numberAt<std::uint32_t>(datagram, 4);
    packet.source = numberAt<std::uint32_t>(datagram, 8);

    const bool isPadded = first & 0x20, isExtended = first & 0x10;
    // Contributing sources take one word each and are skipped: a first byte of 0x82 makes the
    // start 12 + 2 * 4 = 20. That may lie beyond the end, which the size checks below find out.
    std::size_t begin = headLength + (first & 0x0F) * wordLength;
    if (isExtended) {
        if (datagram.size() < begin + wordLength) return std::nullopt;
        packet.extensionId = numberAt<std::uint16_t>(datagram, begin);
        const std::size_t length = numberAt<std::uint16_t>(datagram, begin + 2) * wordLength;
        begin += wordLength;
        if (datagram.size() < begin + length) return std::nullopt;
        packet.extension = datagram.substr(begin, length);
        begin += length;
    }
    // The last byte tells how many bytes to drop, itself included. The check that follows keeps
    // the length of the payload from wrapping below zero.
    const std::size_t padding = isPadded ? numberAt<std::uint8_t>(datagram, datagram.size() - 1) : 0;
    if (datagram.size() < begin + padding) return std::nullopt;
    packet.payload = datagram.substr(begin, datagram.size() - begin - padding);
    return packet;
}

std::string writeRtp(const RtpPacket& packet) {
    std::string bytes;
    bytes.reserve(20 + packet.extension.size() + packet.payload.size());
    append(bytes, static_cast<std::uint8_t>(version << 6 | (packet.extension.empty() ? 0 : 0x10)));
    append(bytes, static_cast<std::uint8_t>((packet.marker ? 0x80 : 0) | (packet.payloadType & 0x7F)));
    append(bytes, packet.sequence);
    append(bytes, packet.timestamp);
    append(bytes, packet.source);
    if (!packet.extension.empty()) {
        append(bytes, packet.extensionId);
        // An extension of 5 bytes counts as (5 + 3) / 4 = 2 words, and fillWord() adds the three
        // zeros.
        append(bytes, static_cast<std::uint16_t>((packet.extension.size() + wordLength - 1) / wordLength));
        bytes += packet.extension;
        fillWord(bytes);
    }
    return bytes += packet.payload;
}

// The order matters: a datagram has to begin with a sender or receiver report, even one without
// blocks, and readRtcp() refuses others.
std::string writeRtcp(const RtcpReport& report, std::string_view name) {
    std::string bytes;
    appendReport(bytes, report.blocks.size(), report.sent ? senderReport : receiverReport, [&] {
        append(bytes, report.source);
        if (report.sent) {
            append(bytes, report.sent->time);
            append(bytes, report.sent->timestamp);
            append(bytes, report.sent->packets);
            append(bytes, report.sent->bytes);
        }
        for (const RtcpBlock& block : report.blocks) appendBlock(bytes, block);
    });
    appendReport(bytes, 1, description, [&] {
        constexpr std::uint8_t canonicalName = 1;
        append(bytes, report.source);
        append(bytes, canonicalName);
        append(bytes, static_cast<std::uint8_t>(name.size()));
        bytes += name.substr(0, 255);
        bytes += '\0';  // ends the list
    });
    if (report.isGoodbye) appendReport(bytes, 1, goodbye, [&] { append(bytes, report.source); });
    return bytes;
}

// Reports are handed over as they are met, so take may have been called already when a later,
// broken one makes the result false.
bool readRtcp(std::string_view datagram, const std::function<void(const RtcpReport&)>& take) {
    bool isFirst = true;
    while (datagram.size() >= 2 * wordLength) {
        const auto first = numberAt<std::uint8_t>(datagram, 0), type = numberAt<std::uint8_t>(datagram, 1);
        // At least 4, since the field leaves out one word; so each round gets further.
        const std::size_t length = (numberAt<std::uint16_t>(datagram, 2) + std::size_t{1}) * wordLength;
        if (first >> 6 != version || length > datagram.size()) return false;
        if (isFirst && type != senderReport && type != receiverReport) return false;
        isFirst = false;
        RtcpReport report;
        if (type == goodbye) {
            report.isGoodbye = true;
            // The count is only the peer's claim. With 3 sources announced in 8 bytes, min(3, 2 -
            // 1) leaves the one that is there.
            const std::size_t count = std::min<std::size_t>(first & 0x1F, length / wordLength - 1);
            for (std::size_t i = 1; i <= count; ++i) {
                report.source = numberAt<std::uint32_t>(datagram, i * wordLength);
                take(report);
            }
        } else if ((type == senderReport || type == receiverReport) && length >= 2 * wordLength) {
            report.source = numberAt<std::uint32_t>(datagram, 4);
            // Head, source and the 20 bytes of what was sent make 28. A shorter report still tells
            // its source.
            if (type == senderReport && length >= 28) {
                report.sent = RtcpSent{numberAt<std::uint64_t>(datagram, 8), numberAt<std::uint32_t>(datagram, 16),
                                       numberAt<std::uint32_t>(datagram, 20), numberAt<std::uint32_t>(datagram, 24)};
            }
            take(report);
        }
        datagram.remove_prefix(length);
    }
    return !isFirst;
}

}  // namespace quenor
