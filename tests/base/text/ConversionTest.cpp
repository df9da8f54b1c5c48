/*
 * Checks conversions between numbers, flags, characters and text, and the packing of integers into
 * bytes. The number readers return true even for text without a number and give 0 then, while the
 * flag and character readers refuse and leave the value alone. Numbers out of range stop at the
 * type's edge, except in stringToULong, which keeps the low 32 bits.
 */
#include "base/text/Conversion.h"

#include <gtest/gtest.h>

#include <limits>

using namespace quenor;

namespace {

template <typename Value>
Value read(bool (*convert)(const std::string&, Value&), const char* text) {
    // Starts at 7 so that an expected 0 must have been written by the conversion.
    Value value = 7;
    EXPECT_TRUE(convert(text, value));
    return value;
}

template <typename Value>
std::string write(bool (*convert)(Value, std::string&), Value value) {
    std::string text = "old";
    EXPECT_TRUE(convert(value, text));
    return text;
}

}  // namespace

TEST(Conversion, ReadsNumbersAndStopsAtTheirEdges) {
    EXPECT_EQ(read(stringToInt, " 42abc"), 42);
    EXPECT_EQ(read(stringToInt, "abc"), 0);
    EXPECT_EQ(read(stringToInt, "-99999999999999999999"), std::numeric_limits<int>::min());
    // One above the largest int gives 2147483647 and no wrapped negative number.
    EXPECT_EQ(read(stringToInt, "2147483648"), std::numeric_limits<int>::max());
    EXPECT_EQ(read(stringToUInt, "4294967295"), 4294967295u);
    EXPECT_EQ(read(stringToUInt, "4294967296"), 4294967295u);
    // A minus sign is taken for unsigned numbers too: -1 wraps around to the largest value.
    EXPECT_EQ(read(stringToUInt, "-1"), 4294967295u);
    EXPECT_EQ(read(stringToDouble, " +1.5e3 m"), 1500);
    EXPECT_EQ(read(stringToDouble, "none"), 0);
    EXPECT_EQ(read(stringToDouble, "-1e400"), std::numeric_limits<double>::lowest());
    EXPECT_EQ(read(stringToDouble, "1e-400"), 0);
    // The same underflow as 1e-400, but written with 400 zeros behind the point instead of an
    // exponent.
    EXPECT_EQ(read(stringToDouble, ("0." + std::string(400, '0') + "1").c_str()), 0);
}

TEST(Conversion, ReadsAnUnsignedLongByItsLowBits) {
    EXPECT_EQ(read(stringToULong, "12.7"), 12u);
    EXPECT_EQ(read(stringToULong, "-1"), 4294967295u);
    // 4294967296 is 2 to the power of 32, so its low 32 bits are 0. The same holds for 1e300, a
    // multiple of it.
    EXPECT_EQ(read(stringToULong, "4294967296"), 0u);
    EXPECT_EQ(read(stringToULong, "1e300"), 0u);
    EXPECT_EQ(read(stringToULong, "nan"), 0u);
}

TEST(Conversion, WritesNumbersWhole) {
    EXPECT_EQ(write<std::int32_t>(intToString, -5), "-5");
    EXPECT_EQ(write<std::uint32_t>(uintToString, 4294967295u), "4294967295");
    EXPECT_EQ(write<double>(doubleToString, 1.5), "1.500000");
    // A minus sign, 309 digits, then the point with six decimals: 317 characters, more than a
    // small fixed buffer would hold.
    EXPECT_EQ(write<double>(doubleToString, -std::numeric_limits<double>::max()).size(), 1 + 309 + 7u);
}

TEST(Conversion, LeavesTheValueWhenATextIsNone) {
    bool flag = true;
    // "falsehood" begins with a valid word, so the whole text has to match. Letter case doesn't
    // matter, as the calls below show.
    for (const char* text : {"", "1", "yes", "falsehood"}) EXPECT_FALSE(stringToBool(text, flag)) << text;
    EXPECT_TRUE(flag);
    EXPECT_TRUE(stringToBool("FALSE", flag));
    EXPECT_FALSE(flag);
    EXPECT_TRUE(stringToBool("True", flag));
    EXPECT_TRUE(flag);

    char letter = 'x';
    EXPECT_FALSE(stringToChar("", letter));
    EXPECT_FALSE(stringToChar("ab", letter));
    EXPECT_EQ(letter, 'x');
    EXPECT_TRUE(stringToChar("a", letter));
    EXPECT_EQ(letter, 'a');

    std::string text = "old";
    EXPECT_FALSE(charToString('\0', text));
    EXPECT_EQ(text, "old");
}

TEST(Conversion, PacksBytesLowestFirst) {
    const unsigned char bytes[] = {2, 1, 0, 0, 4, 0, 0, 0x80};
    // The lowest byte comes first: 2 + 1 * 256 = 258.
    EXPECT_EQ(bytesToInt(bytes, 4), 258);
    EXPECT_EQ(bytesToInt(bytes, 1), 2);
    // An int has four bytes, and the fifth one, 4, lands in the lowest place again: 258 + 4 = 262.
    EXPECT_EQ(bytesToInt(bytes, 5), 262);
    EXPECT_EQ(bytesToInt(bytes, -1), 0);
    EXPECT_EQ(bytesToInt64(bytes, 8), static_cast<std::int64_t>(0x8000000400000102));

    unsigned char packed[9] = {};
    int64ToBytes(packed, -2, 8);
    EXPECT_EQ(bytesToInt64(packed, 8), -2);
    // Writes two bytes over the packed -2. The third keeps its 0xFF from before, and the ninth was
    // never touched.
    int64ToBytes(packed, 0x0102, 2);
    EXPECT_EQ(packed[0], 2);
    EXPECT_EQ(packed[1], 1);
    EXPECT_EQ(packed[2], 0xFF);
    EXPECT_EQ(packed[8], 0);
}
