#include "vexcore/protocol/UdpCommandHead.h"

#include "dictionary/engine/ByteFields.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr std::uint8_t startMark = 0xFF;
constexpr std::uint8_t compressedBit = 1;
constexpr std::size_t reservedBytes = 3;

std::optional<std::size_t> bodyLengthOf(std::string_view head) {
    UdpCommandHead read;
    if (!read.read(head)) return {};
    return read.bodyLength;
}

}  // namespace

const quenor::Framing commandFraming{UdpCommandHead::length, bodyLengthOf, Result::DamagedHead};

std::string UdpCommandHead::write() const {
    quenor::ByteWriter out;
    out.write(startMark).write(protocolByte).write(sequence).write(ack);
    out.write(static_cast<std::uint8_t>(otherFlags | (isCompressed ? compressedBit : 0)));
    out.write(extraValue).write(channelId).writeText("", reservedBytes).write(bodyLength);
    return out.bytes();
}

bool UdpCommandHead::read(std::string_view bytes) {
    quenor::ByteReader in(bytes);
    std::uint8_t mark = 0;
    std::uint8_t flags = 0;
    std::string reserved;
    if (!in.read(mark) || mark != startMark) return false;
    if (!in.read(protocolByte) || !in.read(sequence) || !in.read(ack) || !in.read(flags) || !in.read(extraValue) ||
        !in.read(channelId) || !in.readBytes(reservedBytes, reserved) || !in.read(bodyLength)) {
        return false;
    }
    isCompressed = (flags & compressedBit) != 0;
    otherFlags = static_cast<std::uint8_t>(flags & ~compressedBit);
    return true;
}

}  // namespace vexcore
