#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "base/net/RtpPackets.h"
#include "platform/NetAddress.h"

namespace quenor {

/// One sender of media: brings its packets into their order and counts what is missing. Times are those of
/// Clock::steady().
class RtpSource {
public:
    RtpSource(std::uint32_t id, std::uint32_t clockRate) : id_(id), clockRate_(clockRate) {}

    std::uint32_t id() const { return id_; }

    /// True when it is this packet's turn. One that comes too early is kept, for a moment and up to a number; what
    /// comes too late or twice is dropped.
    bool take(const RtpPacket& packet, std::string_view datagram, std::int64_t now);
    /// A packet that was kept, once its turn has come or the missing ones before it have had their time.
    std::optional<std::string> next(std::int64_t now);
    bool keepsAny() const { return !kept_.empty(); }
    /// When next() will have one at the latest; only while it keeps any.
    std::int64_t getDueTime() const { return kept_.begin()->second.arrived + patience; }

    void hear(const RtcpSent& report, std::int64_t now);
    /// How its media arrives; nothing as long as there was none.
    std::optional<RtcpBlock> report(std::int64_t now);

    /// Where it wants to hear how its media arrives.
    std::optional<NetAddress> findReportAddress() const;

    std::optional<NetAddress> mediaAddress, reportAddress;
    std::int64_t lastHeard = 0;
    std::int64_t lastTaken = 0;  ///< when somebody had a use for its media, or when it was heard first
    bool isWanted = false;
    bool hasLeft = false;

private:
    static constexpr std::int64_t patience = 50'000;

    struct Kept {
        std::int64_t arrived;
        std::string datagram;
    };

    std::optional<std::int64_t> findPlace(std::uint16_t sequence);
    void startAnew();
    void count(std::int64_t place, std::uint32_t timestamp, std::int64_t now);

    const std::uint32_t id_;
    const std::uint32_t clockRate_;

    // Places are sequence numbers that don't wrap.
    std::optional<std::int64_t> next_;  // nothing at the start: the first packets may have been swapped
    std::map<std::int64_t, Kept> kept_;
    std::optional<std::uint16_t> afterJump_;

    std::int64_t first_ = 0, highest_ = 0, received_ = 0;
    std::int64_t reportedExpected_ = 0, reportedReceived_ = 0;
    std::uint32_t transit_ = 0;
    double jitter_ = 0;
    std::uint32_t lastReport_ = 0;
    std::int64_t lastReportHeard_ = 0;
};

}  // namespace quenor
