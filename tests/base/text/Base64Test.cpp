/*
 * Checks Base64 in both directions, through the calls that fill a string and through those that
 * fill a caller's buffer of a given size. Known pairs fix the alphabet and padding, and round
 * trips cover the lengths. Refused input gives a negative code and leaves the target as it was.
 */
#include "base/text/Base64.h"

#include <gtest/gtest.h>

using namespace quenor;

TEST(Base64, CarriesEveryByteAndLength) {
    const struct {
        const char* bytes;
        const char* text;
    } known[] = {{"", ""},        {"f", "Zg=="},          {"fo", "Zm8="},
                 {"foo", "Zm9v"}, {"foobar", "Zm9vYmFy"}, {"\xFB\xFF", "+/8="}};
    for (const auto& c : known) EXPECT_EQ(base64Encode(c.bytes), c.text);

    std::string bytes;
    // Lengths run from 0 to 299, so all three remainders of a group occur. As 7 is odd, i * 7 goes
    // through all 256 byte values.
    for (int i = 0; i < 300; ++i) {
        std::string back = "old";
        EXPECT_EQ(base64Decode(base64Encode(bytes), back), 0);
        EXPECT_EQ(back, bytes);
        bytes += static_cast<char>(i * 7);
    }
}

TEST(Base64, SkipsLineBreaksAndMissesNoPadding) {
    for (const char* text : {"Zm9v\r\nYg==", "Zm9v\nYg==\n", "Zm9vYg", "Zm9vYg="}) {
        std::string bytes;
        EXPECT_EQ(base64Decode(text, bytes), 0) << text;
        EXPECT_EQ(bytes, "foob") << text;
    }
}

TEST(Base64, RefusesWhatIsNone) {
    std::string bytes = "old";
    // In order: a carriage return without line feed, data behind padding, too much padding, a
    // blank, a byte outside ASCII, and a last group of one character, whose six bits make no byte.
    for (const char* text : {"Zm9v\rYg==", "Zg==Zg==", "Zg===", "Zm 9v", "Zm9\xC3", "Zm9vY"}) {
        EXPECT_EQ(base64Decode(text, bytes), -18) << text;
    }
    EXPECT_EQ(bytes, "old");
}

TEST(Base64, TellsABufferSizeThatIsTooSmall) {
    char text[8] = "xxxxxxx";
    int size = 4;
    // Three bytes make four characters and a terminator, so 5 is asked for. On success the size
    // becomes 4, without the terminator, and the same variable serves for both calls.
    EXPECT_EQ(base64Encode("abc", 3, text, size), -16);
    EXPECT_EQ(size, 5);
    EXPECT_EQ(text[0], 'x');
    EXPECT_EQ(base64Encode("abc", 3, text, size), 0);
    EXPECT_EQ(size, 4);
    EXPECT_STREQ(text, "YWJj");

    char bytes[3];
    size = 2;
    EXPECT_EQ(base64Decode(text, 4, bytes, size), -16);
    EXPECT_EQ(size, 3);
    EXPECT_EQ(base64Decode(text, 4, bytes, size), 0);
    EXPECT_EQ(std::string(bytes, 3), "abc");

    // Empty input is fine as long as the pointer isn't null.
    EXPECT_EQ(base64Decode("", 0, bytes, size), 0);
    EXPECT_EQ(size, 0);
    EXPECT_EQ(base64Encode(nullptr, 0, text, size), -4);
    EXPECT_EQ(base64Decode(nullptr, 0, bytes, size), -4);
}
