/*
 * Shifts the times in finished transport packets, in place, so that the first clock found becomes
 * the given base. adjustTimeStamp picks the packets that begin a frame on a media pid, and
 * adjustPacket rewrites each, sharing the reference clock and the last time through its arguments.
 * The result is the base for the data that are to follow. After a failure the packets before the
 * bad one stay changed.
 */
#include <optional>

#include "vexcore/MPEG_TS_Packager.h"
#include "vexcore/media/PesHeader.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore::MPEG_TS {

namespace {

// Negative, so that a caller can tell them from a time.
constexpr std::int64_t NoPacket = -1, NoAdaptation = -2, NoClock = -3, NoFrameHead = -4, NoMedia = -5;
constexpr std::int64_t NextFrame = 3600;  // 40 ms

/// Moves every time of the packet that begins a frame. The first clock that is met becomes the reference.
std::int64_t adjustPacket(std::uint8_t* bytes, std::uint64_t base, std::optional<std::uint64_t>& reference,
                          std::int64_t& last) {
    TransportPacket packet;
    if (!TransportPacket::parse(bytes, packet) || packet.adaptation.empty()) return NoAdaptation;
    const std::optional<std::uint64_t> clock = packet.clock();
    if (!clock) return NoClock;
    PesHeader header;
    if (!PesHeader::parse(packet.payload, header)) return NoFrameHead;
    if (!header.isVideo() && !header.isAudio()) return NoMedia;

    reference = reference.value_or(*clock);
    // May wrap below zero, which the additions undo: with base 1000 and reference 5000 a clock of
    // 5000 still becomes 1000.
    const std::uint64_t move = base - *reference;
    // The clock follows four bytes of packet head, the adaptation field's length and its flags.
    writeClock(bytes + 6, *clock + move);
    // A PES head has nine bytes before its first time; each time takes five.
    std::uint8_t* times = bytes + (packet.payload.data() - bytes) + 9;
    if (header.presentation) writePesTime(times, header.decoding ? 3 : 2, *header.presentation + move);
    if (header.decoding) writePesTime(times + 5, 1, *header.decoding + move);
    // Sound may lie a little before the reference, and the clock begins anew every 26 hours.
    const std::uint64_t time = header.decoding.value_or(header.presentation.value_or(*clock));
    // Sign-extends the 33-bit difference: a time 10 below the reference gives -10, and one of 200
    // after a reference of 2^33 - 100 gives 300.
    last = static_cast<std::int64_t>((time - *reference) << 31) >> 31;
    return 0;
}

}  // namespace

std::int64_t MPEG_TS_Packager::adjustTimeStamp(unsigned char* ts, unsigned int length, std::uint64_t base) {
    std::optional<std::uint64_t> reference;
    std::int64_t last = 0;
    for (unsigned char* packet = ts; length >= PacketSize; packet += PacketSize, length -= PacketSize) {
        if (packet[0] != SyncByte) return NoPacket;
        const unsigned pid = (packet[1] & 0x1Fu) << 8 | packet[2];
        // Both pid ranges of the packager pass this test of bits, while the tables at 0 and 0x1000
        // don't.
        const bool media = (pid & 0x1010) == 0x1010 || (pid & 0x1020) == 0x1020;
        if ((packet[1] & 0x40) == 0 || !media) continue;
        if (const std::int64_t failure = adjustPacket(packet, base, reference, last)) return failure;
    }
    // Follows the last frame start in the data: base 90000 and a last time of 7200 give 100800.
    // Without any media packet it is base + 3600.
    return static_cast<std::int64_t>(base) + last + NextFrame;
}

}  // namespace vexcore::MPEG_TS
