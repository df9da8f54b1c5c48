/*
 * Puts one sender's packets in order and measures how they arrive. findPlace() turns the 16-bit
 * sequence into a place that goes on counting past 65535; take() passes the packet that is due,
 * and keeps early ones by place for next(). The same places and counters feed report(), which
 * returns the block for that sender. The session's mutex guards the calls.
 */
#include "base/net/RtpSource.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/TimeUnits.h"

namespace quenor {
namespace {

constexpr std::size_t mostKept = 64;
constexpr int mostMissing = 3000, mostLate = 100;  // beyond them a sender counts anew
constexpr std::int64_t wrap = 1 << 16;

}  // namespace

std::optional<NetAddress> RtpSource::findReportAddress() const {
    if (reportAddress || !mediaAddress) return reportAddress;
    // Until a report has shown the real address, the port above the media is assumed.
    const auto port = static_cast<std::uint16_t>(mediaAddress->port() + 1);
    return NetAddress::parse(mediaAddress->text(), port, mediaAddress->version());
}

// Nothing for a stray. A sender that counts anew proves it by a second packet.
std::optional<std::int64_t> RtpSource::findPlace(std::uint16_t sequence) {
    // Starts one wrap up, so that packets from before the first one still get positive places.
    if (!next_ && kept_.empty()) return wrap + sequence;
    const std::int64_t near = next_ ? *next_ : kept_.begin()->first;
    // The signed 16 bits find the shorter way round: with 131071 due, sequence 2 is 3 ahead and
    // gets 131074.
    const auto distance = static_cast<std::int16_t>(sequence - static_cast<std::uint16_t>(near));
    if (distance < mostMissing && distance > -mostLate) return near + distance;
    // After a jump to 40000 only 40001 is accepted; the first of the two is lost.
    if (std::exchange(afterJump_, static_cast<std::uint16_t>(sequence + 1)) != sequence) return std::nullopt;
    startAnew();
    return wrap + sequence;
}

void RtpSource::startAnew() {
    next_.reset();
    kept_.clear();
    afterJump_.reset();
    received_ = reportedExpected_ = reportedReceived_ = 0;
}

bool RtpSource::take(const RtpPacket& packet, std::string_view datagram, std::int64_t now) {
    const auto place = findPlace(packet.sequence);
    if (!place) return false;
    // Before the sorting, so late and duplicate packets count as received too.
    count(*place, packet.timestamp, now);
    if (place == next_) {
        ++*next_;
        return true;
    }
    const bool isLate = next_ && *place < *next_;
    // A duplicate changes nothing: the first copy stays, with its time.
    if (!isLate) kept_.try_emplace(*place, Kept{now, std::string(datagram)});
    return false;
}

std::optional<std::string> RtpSource::next(std::int64_t now) {
    if (kept_.empty()) return std::nullopt;
    const auto first = kept_.begin();
    const bool isOverdue = kept_.size() > mostKept || now >= getDueTime();
    if (first->first != next_ && !isOverdue) return std::nullopt;
    // Gives up what is missing: with 10 due and 12 overdue, 13 is due next.
    next_ = first->first + 1;
    std::string datagram = std::move(first->second.datagram);
    kept_.erase(first);
    return datagram;
}

void RtpSource::count(std::int64_t place, std::uint32_t timestamp, std::int64_t now) {
    // Seconds and remainder are converted apart, which keeps the products small.
    const auto arrival = static_cast<std::uint32_t>(now / Second * clockRate_ + now % Second * clockRate_ / Second);
    const std::uint32_t transit = arrival - timestamp;
    if (received_++ == 0) {
        first_ = highest_ = place;
        jitter_ = 0;
    } else {
        // A sixteenth of each deviation counts: from 0, a change of 160 gives 10.
        jitter_ += (std::abs(static_cast<double>(static_cast<std::int32_t>(transit - transit_))) - jitter_) / 16;
    }
    transit_ = transit;
    first_ = std::min(first_, place);
    highest_ = std::max(highest_, place);
}

void RtpSource::hear(const RtcpSent& report, std::int64_t now) {
    lastReport_ = static_cast<std::uint32_t>(report.time >> 16);
    lastReportHeard_ = now;
}

std::optional<RtcpBlock> RtpSource::report(std::int64_t now) {
    if (received_ == 0) return std::nullopt;
    RtcpBlock block;
    block.source = id_;
    const std::int64_t expected = highest_ - first_ + 1;
    const std::int64_t newlyExpected = expected - std::exchange(reportedExpected_, expected);
    const std::int64_t newlyLost = newlyExpected - (received_ - std::exchange(reportedReceived_, received_));
    if (newlyExpected > 0 && newlyLost > 0) {
        // 5 lost of 100 give 12; if all are lost, 256 wouldn't fit.
        block.fractionLost = static_cast<std::uint8_t>(std::min<std::int64_t>(newlyLost * 256 / newlyExpected, 255));
    }
    constexpr std::int64_t limit = (1 << 23) - 1;
    block.lost = static_cast<std::int32_t>(std::clamp(expected - received_, -limit, limit));
    block.highestSequence = static_cast<std::uint32_t>(highest_ - wrap);
    block.jitter = static_cast<std::uint32_t>(jitter_);
    block.lastReport = lastReport_;
    // Half a second gives 32768.
    if (lastReport_ != 0) block.delay = static_cast<std::uint32_t>((now - lastReportHeard_) * wrap / Second);
    return block;
}

}  // namespace quenor
