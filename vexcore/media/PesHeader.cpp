#include "vexcore/media/PesHeader.h"

namespace vexcore {

namespace {

/// The private data stand in an extension behind the optional fields that come before it.
Bytes findPrivateData(Bytes fields, unsigned flags) {
    std::size_t at = 0;
    if ((flags & 0x80) != 0) at += (flags & 0x40) != 0 ? 10 : 5;  // times
    if ((flags & 0x20) != 0) at += 6;                             // clock
    if ((flags & 0x10) != 0) at += 3;                             // rate
    if ((flags & 0x08) != 0) at += 1;                             // trick mode
    if ((flags & 0x04) != 0) at += 1;                             // copy information
    if ((flags & 0x02) != 0) at += 2;                             // checksum
    if ((flags & 0x01) == 0 || fields.size() < at + 17 || (fields[at] & 0x80) == 0) return {};
    return fields.subspan(at + 1, 16);
}

}  // namespace

bool PesHeader::parse(Bytes bytes, PesHeader& header) {
    if (!isStart(bytes) || bytes.size() < 9 || bytes.size() < 9u + bytes[8]) return false;
    const Bytes fields = bytes.subspan(9, bytes[8]);
    const unsigned flags = bytes[7];
    header = PesHeader();
    header.streamId = bytes[3];
    header.packetLength = static_cast<std::size_t>(bytes[4]) << 8 | bytes[5];
    header.length = 9 + fields.size();
    if ((flags & 0x80) != 0 && fields.size() >= 5) header.presentation = readPesTime(fields.data());
    if ((flags & 0xC0) == 0xC0 && fields.size() >= 10) header.decoding = readPesTime(fields.data() + 5);
    header.privateData = findPrivateData(fields, flags);
    return true;
}

bool PesHeader::parseMpeg1(Bytes bytes, PesHeader& header) {
    constexpr unsigned Stuffing = 0xFF, NoTime = 0x0F;
    std::size_t at = 6;
    while (at < bytes.size() && bytes[at] == Stuffing) ++at;
    if (at + 2 < bytes.size() && (bytes[at] & 0xC0) == 0x40) at += 2;  // the size of a buffer
    if (!isStart(bytes) || at >= bytes.size()) return false;
    const unsigned mark = bytes[at] >> 4;
    const std::size_t length = mark == 2 ? 5 : mark == 3 ? 10 : 1;
    if (at + length > bytes.size() || (length == 1 && bytes[at] != NoTime)) return false;
    header = PesHeader();
    header.streamId = bytes[3];
    header.packetLength = static_cast<std::size_t>(bytes[4]) << 8 | bytes[5];
    header.length = at + length;
    if (length >= 5) header.presentation = readPesTime(bytes.data() + at);
    if (length == 10) header.decoding = readPesTime(bytes.data() + at + 5);
    return true;
}

std::uint64_t readPesTime(const std::uint8_t* bytes) {
    const std::uint64_t high = bytes[0] >> 1 & 7, middle = (bytes[1] << 8 | bytes[2]) >> 1,
                        low = (bytes[3] << 8 | bytes[4]) >> 1;
    return high << 30 | middle << 15 | low;
}

void writePesTime(std::uint8_t* bytes, unsigned mark, std::uint64_t time) {
    bytes[0] = static_cast<std::uint8_t>(mark << 4 | (time >> 29 & 0x0E) | 1);
    bytes[1] = static_cast<std::uint8_t>(time >> 22);
    bytes[2] = static_cast<std::uint8_t>(time >> 14 | 1);
    bytes[3] = static_cast<std::uint8_t>(time >> 7);
    bytes[4] = static_cast<std::uint8_t>(time << 1 | 1);
}

}  // namespace vexcore
