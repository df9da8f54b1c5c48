#include "vexcore/media/Crc32Mpeg2.h"

#include <array>

namespace vexcore {

namespace {

constexpr std::array<std::uint32_t, 256> makeTable() {
    std::array<std::uint32_t, 256> table{};
    for (std::uint32_t byte = 0; byte < 256; ++byte) {
        std::uint32_t value = byte << 24;
        for (int bit = 0; bit < 8; ++bit) value = value << 1 ^ (value >> 31 != 0 ? 0x04C11DB7u : 0);
        table[byte] = value;
    }
    return table;
}

constexpr std::array<std::uint32_t, 256> Table = makeTable();

}  // namespace

std::uint32_t Crc32Mpeg2::compute(const void* data, std::size_t length) {
    std::uint32_t value = 0xFFFFFFFF;
    for (const auto* byte = static_cast<const std::uint8_t*>(data); length > 0; --length, ++byte) {
        value = value << 8 ^ Table[value >> 24 ^ *byte];
    }
    return value;
}

}  // namespace vexcore
