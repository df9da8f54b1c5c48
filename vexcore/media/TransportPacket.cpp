#include "vexcore/media/TransportPacket.h"

namespace vexcore {

bool TransportPacket::parse(const std::uint8_t* bytes, TransportPacket& packet) {
    const bool damaged = (bytes[1] & 0x80) != 0;
    const unsigned control = bytes[3] >> 4 & 3;
    std::size_t begin = 4;
    packet.adaptation = {};
    if ((control & 2) != 0) {
        if (bytes[4] > PacketSize - 5) return false;
        packet.adaptation = {bytes + 5, bytes[4]};
        begin = 5u + bytes[4];
    }
    packet.pid = static_cast<std::uint16_t>((bytes[1] & 0x1F) << 8 | bytes[2]);
    packet.counter = bytes[3] & 0x0F;
    packet.unitStart = (bytes[1] & 0x40) != 0;
    packet.payload = (control & 1) != 0 ? Bytes(bytes + begin, PacketSize - begin) : Bytes();
    return !damaged;
}

std::optional<std::uint64_t> TransportPacket::clock() const {
    if (!hasClock()) return std::nullopt;
    return readClock(adaptation.data() + 1);
}

Bytes TransportPacket::privateData() const {
    const unsigned bits = flags();
    if ((bits & 0x02) == 0) return {};
    std::size_t at = 1;
    if ((bits & 0x10) != 0) at += 6;  // clock
    if ((bits & 0x08) != 0) at += 6;  // original clock
    if ((bits & 0x04) != 0) at += 1;  // splicing point
    if (adaptation.size() <= at || adaptation.size() - at - 1 < adaptation[at]) return {};
    return adaptation.subspan(at + 1, adaptation[at]);
}

std::uint64_t readClock(const std::uint8_t* bytes) {
    return std::uint64_t{bytes[0]} << 25 | std::uint64_t{bytes[1]} << 17 | std::uint64_t{bytes[2]} << 9 |
           std::uint64_t{bytes[3]} << 1 | bytes[4] >> 7u;
}

void writeClock(std::uint8_t* bytes, std::uint64_t time) {
    for (int i = 0; i < 4; ++i) bytes[i] = static_cast<std::uint8_t>(time >> (25 - 8 * i));
    bytes[4] = static_cast<std::uint8_t>((time & 1) << 7 | 0x7E);
}

std::optional<std::size_t> findPackets(Bytes bytes) {
    if (bytes.size() < PacketSearchLength) return std::nullopt;
    for (std::size_t place = 0; place < PacketSize; ++place) {
        std::size_t at = place;
        while (at < bytes.size() && at < place + PacketSearchLength && bytes[at] == SyncByte) at += PacketSize;
        if (at == place + PacketSearchLength) return place;
    }
    return std::nullopt;
}

}  // namespace vexcore
