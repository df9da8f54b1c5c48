#include "dictionary/engine/ByteFields.h"

#include <gtest/gtest.h>

#include <limits>

namespace quenor {
namespace {

using namespace std::string_view_literals;

TEST(ByteFieldsTest, WritesNetworkOrderAndReadsItBack) {
    const std::string bytes = ByteWriter()
                                  .write(std::uint16_t(0x0102))
                                  .write(std::int32_t(-2))
                                  .write(std::numeric_limits<std::int64_t>::min())
                                  .write(true)
                                  .writeText("ab", 4)
                                  .writeText("abcdef", 4)
                                  .writeCounted("xyz")
                                  .bytes();
    ASSERT_EQ(bytes,
              "\x01\x02\xFF\xFF\xFF\xFE\x80\0\0\0\0\0\0\0\x01"
              "ab\0\0abcd\0\0\0\x03xyz"sv);

    ByteReader in(bytes);
    std::uint16_t small = 0;
    std::int32_t negative = 0;
    std::int64_t large = 0;
    bool flag = false;
    std::string padded, full, counted;
    EXPECT_TRUE(in.read(small) && in.read(negative) && in.read(large) && in.read(flag) && in.readText(4, padded) &&
                in.readText(4, full) && in.readCounted(counted));
    EXPECT_EQ(small, 0x0102);
    EXPECT_EQ(negative, -2);
    EXPECT_EQ(large, std::numeric_limits<std::int64_t>::min());
    EXPECT_TRUE(flag);
    EXPECT_EQ(padded, "ab");
    EXPECT_EQ(full, "abcd");
    EXPECT_EQ(counted, "xyz");
    EXPECT_EQ(in.left(), 0u);
}

TEST(ByteFieldsTest, TakesNothingPastTheEnd) {
    ByteReader in("\0\0\0\x04xyz"sv);  // a count that is one too high
    std::string text = "old";
    std::uint64_t number = 7;
    EXPECT_FALSE(in.readCounted(text));
    EXPECT_FALSE(in.readBytes(8, text));
    EXPECT_FALSE(in.readText(std::numeric_limits<std::size_t>::max(), text));
    EXPECT_FALSE(in.read(number));
    EXPECT_EQ(text, "old");
    EXPECT_EQ(number, 7u);
    EXPECT_EQ(in.left(), 7u);

    ByteReader huge("\xFF\xFF\xFF\xFFxyz"sv);
    EXPECT_FALSE(huge.readCounted(text));
    EXPECT_EQ(huge.left(), 7u);
}

}  // namespace
}  // namespace quenor
