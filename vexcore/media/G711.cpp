#include "vexcore/media/G711.h"

#include <algorithm>
#include <bit>

namespace vexcore {

namespace {

/// The values lie in eight segments, each twice as wide as the one before; the first one ends before this value.
int segmentOf(unsigned value, unsigned firstEnd) {
    return std::max(static_cast<int>(std::bit_width(value)) - static_cast<int>(std::bit_width(firstEnd - 1)), 0);
}

}  // namespace

std::uint8_t encodeALaw(std::int16_t sample) {
    constexpr unsigned Positive = 0xD5, Negative = 0x55;
    const int value = sample >> 3;
    const unsigned mask = value >= 0 ? Positive : Negative;
    const auto size = static_cast<unsigned>(value >= 0 ? value : -value - 1);
    const int segment = segmentOf(size, 0x20);
    return static_cast<std::uint8_t>((segment << 4 | (size >> std::max(segment, 1) & 0x0F)) ^ mask);
}

std::int16_t decodeALaw(std::uint8_t code) {
    const int bits = code ^ 0x55, segment = bits >> 4 & 7;
    int value = ((bits & 0x0F) << 4) + (segment == 0 ? 8 : 0x108);
    value <<= std::max(segment - 1, 0);
    return static_cast<std::int16_t>((bits & 0x80) != 0 ? value : -value);
}

std::uint8_t encodeULaw(std::int16_t sample) {
    constexpr unsigned Positive = 0xFF, Negative = 0x7F;
    constexpr int Largest = 8159, Bias = 33;
    const int value = sample >> 2;
    const unsigned mask = value >= 0 ? Positive : Negative;
    const auto size = static_cast<unsigned>(std::min(value >= 0 ? value : -value, Largest) + Bias);
    const int segment = segmentOf(size, 0x40);
    if (segment == 8) return static_cast<std::uint8_t>(0x7F ^ mask);
    return static_cast<std::uint8_t>((segment << 4 | (size >> (segment + 1) & 0x0F)) ^ mask);
}

std::int16_t decodeULaw(std::uint8_t code) {
    const int bits = ~code & 0xFF, bias = 0x84;
    const int value = (((bits & 0x0F) << 3) + bias) << (bits >> 4 & 7);
    return static_cast<std::int16_t>((bits & 0x80) != 0 ? bias - value : value - bias);
}

}  // namespace vexcore
