#include "vexcore/playback/StreamSplice.h"

#include "vexcore/media/PesHeader.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore {
namespace {

constexpr std::uint64_t Picture = 3600, LongestPause = 3600 * std::uint64_t{90'000};  // ticks

bool isLater(std::uint64_t time, std::uint64_t other) { return ((time - other) & TimeMask) < TimeMask / 2; }

}  // namespace

void StreamSplice::pass(std::span<std::uint8_t> packets) {
    for (std::size_t at = 0; at + PacketSize <= packets.size(); at += PacketSize) change(&packets[at]);
}

void StreamSplice::change(std::uint8_t* bytes) {
    TransportPacket packet;
    if (bytes[0] != SyncByte || !TransportPacket::parse(bytes, packet)) return;
    const std::optional<std::uint64_t> clock = packet.clock();
    PesHeader head;
    const bool hasHead = packet.unitStart && PesHeader::parse(packet.payload, head) && head.presentation;
    if (hasHead) {
        const std::uint64_t time = head.decoding.value_or(*head.presentation);
        // Some files go on by themselves.
        const bool fits = !last_ || ((time + shift_ - *last_) & TimeMask) < LongestPause;
        if (joins_ && !fits) shift_ = *last_ + Picture - time;
        joins_ = false;
        const std::uint64_t told = (time + shift_) & TimeMask;
        if (!last_ || isLater(told, *last_)) last_ = told;
    }
    if (shift_ == 0) return;
    if (clock) writeClock(bytes + 6, *clock + shift_);
    if (!hasHead) return;
    std::uint8_t* times = bytes + (packet.payload.data() - bytes) + 9;
    writePesTime(times, head.decoding ? 3 : 2, *head.presentation + shift_);
    if (head.decoding) writePesTime(times + 5, 1, *head.decoding + shift_);
}

}  // namespace vexcore
