#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quenor {

// Packets of media (RTP) and of reports about them (RTCP) as bytes. Whatever a peer sends, reading stays within it.

struct RtpPacket {
    std::uint32_t source = 0;  ///< which sender it comes from
    std::uint16_t sequence = 0;
    std::uint8_t payloadType = 0;
    bool marker = false;
    std::uint32_t timestamp = 0;
    std::uint16_t extensionId = 0;
    std::string_view extension{};  ///< empty: there is none; zeros fill it up to whole words
    std::string_view payload{};
};

/// What the packet points to are the datagram's bytes. Nothing when it isn't one.
std::optional<RtpPacket> readRtp(std::string_view datagram);
std::string writeRtp(const RtpPacket& packet);

/// How a sender's media arrives.
struct RtcpBlock {
    std::uint32_t source = 0;
    std::uint8_t fractionLost = 0;  ///< in 256ths, since the report before
    std::int32_t lost = 0;
    std::uint32_t highestSequence = 0;
    std::uint32_t jitter = 0;
    std::uint32_t lastReport = 0;  ///< the middle of the time in the sender's last report
    std::uint32_t delay = 0;       ///< since then, in 65536ths of a second
};

/// What a sender has sent.
struct RtcpSent {
    std::uint64_t time = 0;  ///< seconds since 1900, in 2^-32ths
    std::uint32_t timestamp = 0;
    std::uint32_t packets = 0;
    std::uint32_t bytes = 0;
};

struct RtcpReport {
    std::uint32_t source = 0;
    std::optional<RtcpSent> sent{};
    std::vector<RtcpBlock> blocks{};  ///< 31 at most
    bool isGoodbye = false;
};

std::string writeRtcp(const RtcpReport& report, std::string_view name);
/// Each sender's part of a datagram. What it heard of others isn't read. False when it is no report.
bool readRtcp(std::string_view datagram, const std::function<void(const RtcpReport&)>& take);

}  // namespace quenor
