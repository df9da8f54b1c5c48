/*
 * Codes 16-bit samples in 8 bits by the two laws of G.711, decodes them, and turns codes of one
 * law into the other by table. A code holds a sign bit, three bits of segment and four bits for
 * the step inside it; segmentOf finds the segment for both encoders. Each law inverts some bits of
 * the finished code, which decoders and converters undo first.
 */
#include "vexcore/media/G711.h"

#include <algorithm>
#include <bit>

namespace vexcore {

namespace {

/// The values lie in eight segments, each twice as wide as the one before; the first one ends before this value.
int segmentOf(unsigned value, unsigned firstEnd) {
    // Each further bit of width is one more segment. With firstEnd 0x20, 31 has 5 bits and gives
    // 0, 32 gives 1 and 4095 gives 7.
    return std::max(static_cast<int>(std::bit_width(value)) - static_cast<int>(std::bit_width(firstEnd - 1)), 0);
}

// The steps of one law for those of the other, as the standard lists them: both ways together, the upper ones come back
// as they were, which the nearest values wouldn't.
constexpr std::uint8_t ULawSteps[128] = {
    1,   3,   5,   7,   9,   11,  13,  15,  16,  17,  18,  19,  20,  21,  22,  23,  24,  25,  26,  27,  28,  29,
    30,  31,  32,  32,  33,  33,  34,  34,  35,  35,  36,  37,  38,  39,  40,  41,  42,  43,  44,  45,  46,  47,
    48,  48,  49,  49,  50,  51,  52,  53,  54,  55,  56,  57,  58,  59,  60,  61,  62,  63,  64,  64,  65,  66,
    67,  68,  69,  70,  71,  72,  73,  74,  75,  76,  77,  78,  79,  80,  80,  81,  82,  83,  84,  85,  86,  87,
    88,  89,  90,  91,  92,  93,  94,  95,  96,  97,  98,  99,  100, 101, 102, 103, 104, 105, 106, 107, 108, 109,
    110, 111, 112, 113, 114, 115, 116, 117, 118, 119, 120, 121, 122, 123, 124, 125, 126, 127};
constexpr std::uint8_t ALawSteps[128] = {
    0,   0,   1,   1,   2,   2,   3,   3,   4,   4,   5,   5,   6,   6,   7,   7,   8,   9,   10,  11,  12,  13,
    14,  15,  16,  17,  18,  19,  20,  21,  22,  23,  24,  26,  28,  30,  32,  33,  34,  35,  36,  37,  38,  39,
    40,  41,  42,  43,  45,  47,  48,  49,  50,  51,  52,  53,  54,  55,  56,  57,  58,  59,  60,  61,  63,  64,
    65,  66,  67,  68,  69,  70,  71,  72,  73,  74,  75,  76,  77,  78,  79,  81,  82,  83,  84,  85,  86,  87,
    88,  89,  90,  91,  92,  93,  94,  95,  96,  97,  98,  99,  100, 101, 102, 103, 104, 105, 106, 107, 108, 109,
    110, 111, 112, 113, 114, 115, 116, 117, 118, 119, 120, 121, 122, 123, 124, 125, 126, 127};

// A-law inverts every other bit of a code, the other law all seven below the sign.
constexpr unsigned Sign = 0x80, ALawBits = 0x55, ULawBits = 0x7F;

}  // namespace

std::uint8_t encodeALaw(std::int16_t sample) {
    constexpr unsigned Positive = 0xD5, Negative = 0x55;
    const int value = sample >> 3;
    const unsigned mask = value >= 0 ? Positive : Negative;
    // One less for negative values, so that -1 becomes 0 and the lowest, -4096, becomes 4095 and
    // stays within segment 7.
    const auto size = static_cast<unsigned>(value >= 0 ? value : -value - 1);
    const int segment = segmentOf(size, 0x20);
    // Segments 0 and 1 have steps of the same width, hence the shift of at least 1. A sample of
    // 1000 gives size 125, segment 2 and step 15, so 0x2F, and 0xFA after the mask.
    return static_cast<std::uint8_t>((segment << 4 | (size >> std::max(segment, 1) & 0x0F)) ^ mask);
}

std::int16_t decodeALaw(std::uint8_t code) {
    const int bits = code ^ 0x55, segment = bits >> 4 & 7;
    // The 8 puts the result in the middle of its step, and 0x100 restores the leading bit that the
    // code leaves out. 0xFA gives 240 + 264 = 504, doubled for segment 2: 1008.
    int value = ((bits & 0x0F) << 4) + (segment == 0 ? 8 : 0x108);
    value <<= std::max(segment - 1, 0);
    return static_cast<std::int16_t>((bits & 0x80) != 0 ? value : -value);
}

std::uint8_t encodeULaw(std::int16_t sample) {
    constexpr unsigned Positive = 0xFF, Negative = 0x7F;
    constexpr int Largest = 8159, Bias = 33;
    const int value = sample >> 2;
    const unsigned mask = value >= 0 ? Positive : Negative;
    // The bias makes each segment begin at a power of two. A sample of 1000 gives 250 + 33 = 283,
    // segment 3 and step 1, so 0x31, and 0xCE after the mask.
    const auto size = static_cast<unsigned>(std::min(value >= 0 ? value : -value, Largest) + Bias);
    const int segment = segmentOf(size, 0x40);
    // The largest size, 8159 + 33 = 8192, is one bit too wide for segment 7 and gets the outermost
    // code.
    if (segment == 8) return static_cast<std::uint8_t>(0x7F ^ mask);
    return static_cast<std::uint8_t>((segment << 4 | (size >> (segment + 1) & 0x0F)) ^ mask);
}

std::int16_t decodeULaw(std::uint8_t code) {
    const int bits = ~code & 0xFF, bias = 0x84;
    // The bias is 33 in the scale of 16-bit samples, 33 * 4 = 0x84. 0xCE gives (8 + 132) << 3 =
    // 1120, and 988 once the bias is taken off.
    const int value = (((bits & 0x0F) << 3) + bias) << (bits >> 4 & 7);
    return static_cast<std::int16_t>((bits & 0x80) != 0 ? bias - value : value - bias);
}

std::uint8_t convertALawToULaw(std::uint8_t code) {
    // The sign bit passes unchanged, as it is set for positive values in both laws. 0xD5 looks up
    // step 0, gets 1 and becomes 0xFE.
    return static_cast<std::uint8_t>((code & Sign) | (ULawSteps[(code ^ ALawBits) & ~Sign] ^ ULawBits));
}

std::uint8_t convertULawToALaw(std::uint8_t code) {
    return static_cast<std::uint8_t>((code & Sign) | (ALawSteps[(code ^ ULawBits) & ~Sign] ^ ALawBits));
}

}  // namespace vexcore
