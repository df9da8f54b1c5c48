#include "pelorus/controller/SDKCommandHeadInfo.h"

#include <functional>
#include <numeric>

#include "dictionary/engine/ByteFields.h"

namespace pelorus {
namespace {

constexpr std::uint16_t magic = 0xAFAF;
constexpr char endMark = '#';
constexpr std::uint8_t flagBit = 0x80;
constexpr std::size_t checkedBytes = 22;

char checkByte(std::string_view bytes) {
    return std::accumulate(bytes.begin(), bytes.begin() + checkedBytes, char(0), std::bit_xor<char>());
}

}  // namespace

std::string SDKCommandHeadInfo::toBytes() const {
    quenor::ByteWriter out;
    out.write(magic).write(commandType).write(sequence);
    out.write(flag1 ? flagBit : std::uint8_t(0)).write(flag2 ? flagBit : std::uint8_t(0));
    out.write(commandId).write(sessionId).write(payloadLength).write(std::uint16_t(0));
    return out.write(checkByte(out.bytes())).write(endMark).bytes();
}

bool SDKCommandHeadInfo::read(std::string_view bytes) {
    if (bytes.size() < length || bytes[checkedBytes] != checkByte(bytes) || bytes[length - 1] != endMark) return false;
    quenor::ByteReader in(bytes);
    SDKCommandHeadInfo head;
    std::uint16_t start = 0;
    std::uint8_t flags[2] = {};
    in.read(start) && in.read(head.commandType) && in.read(head.sequence) && in.read(flags[0]) && in.read(flags[1]) &&
        in.read(head.commandId) && in.read(head.sessionId) && in.read(head.payloadLength);
    if (start != magic) return false;
    head.flag1 = flags[0] & flagBit;
    head.flag2 = flags[1] & flagBit;
    *this = head;
    return true;
}

}  // namespace pelorus
