/*
 * Checks conversions between UTF-8, code page 936, UTF-16 and wide strings, and the test that
 * tells UTF-8 from other texts. The code page is compared with a table that a Python script
 * prints, and the other tests use short texts with known bytes. Characters without a counterpart
 * are replaced and the conversion goes on behind them, while the call that writes into a caller's
 * buffer reports errors by code.
 */
#include "base/text/Encoding.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "tests/TestFolder.h"

using namespace quenor;

namespace {

// Two digits make one byte; the number of digits must be even.
std::string fromHex(const std::string& digits) {
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        bytes += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    }
    return bytes;
}

}  // namespace

TEST(Encoding, AgreesWithPythonOverTheWholeCodePage) {
    std::FILE* table = popen(("python3 '" + testFolder() + "/base/text/code-page-936.py'").c_str(), "r");
    ASSERT_NE(table, nullptr);
    char direction[8], source[16], expected[16];
    int decoded = 0;
    int encoded = 0;
    int wrong = 0;
    // The widths leave one place in each array for the terminator. The loop ends at the end of the
    // output or at a line without three fields.
    while (std::fscanf(table, "%7s %15s %15s", direction, source, expected) == 3) {
        const bool decode = std::string(direction) == "decode";
        const std::string text = fromHex(source);
        const std::string result = decode ? dbcsToUtf8(text) : utf8ToDbcs(text);
        (decode ? decoded : encoded) += 1;
        if (std::string(source) == "e282ac") continue;  // the euro sign: code page 936 has it as 0x80, Python has not
        // All mismatches are counted, but only the first nine are printed, so a broken table
        // doesn't flood the output.
        if (result != fromHex(expected) && ++wrong < 10) ADD_FAILURE() << direction << " " << source;
    }
    // The exit status shows whether the script ran through; a script that failed early would
    // otherwise look like a short table.
    EXPECT_EQ(pclose(table), 0);
    EXPECT_EQ(decoded, 21791);
    // The 65,536 code points of two bytes, less 128 of ASCII and 2,048 surrogates, which are no
    // characters.
    EXPECT_EQ(encoded, 0x10000 - 0x80 - 0x800);
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(utf8ToDbcs("€"), "\x80");
}

TEST(EncodingDeathTest, NeedsNoFileDescriptorWhenItFirstConverts) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // a process of its own, which has converted nothing yet
    const auto convert = [] {
        // With the limit at 0 no file can be opened, so a conversion that loads its tables from
        // disk on first use would fail here.
        const rlimit none{0, 0};
        setrlimit(RLIMIT_NOFILE, &none);
        const bool right = utf8ToDbcs("中") == "\xD6\xD0" && dbcsToUtf8("\xD6\xD0") == "中";
        // The outcome travels in the exit code, and _Exit leaves without running exit handlers
        // under that limit.
        std::_Exit(right ? 0 : 1);
    };
    EXPECT_EXIT(convert(), testing::ExitedWithCode(0), "");
}

TEST(Encoding, TellsUtf8FromOtherTexts) {
    // 2 stands for plain ASCII, including the empty text, 1 for valid UTF-8 with longer
    // characters, and 0 for anything else. One bad sequence is enough for 0, even behind good
    // ones.
    const struct {
        const char* text;
        int result;
    } cases[] = {
        {"", 2},
        {"plain text, longer than eight", 2},
        {"\xE4\xB8\xAD", 1},
        {"plain text, then \xE4\xB8\xAD, then more", 1},
        {"\xF0\x9F\x93\xB7", 1},
        {"\xC3", 0},
        {"plain text, \xE4\xB8", 0},
        {"\x80", 0},
        {"\xFE", 0},
        {"\xD6\xD0", 0},
        {"\xC1\xAA\xCD\xA8", 0},      // a word in code page 936 that looks like UTF-8 at a careless look
        {"\xE0\x9F\xBF", 0},          // longer than needed
        {"\xED\xA0\x80", 0},          // half of a pair
        {"\xF4\x90\x80\x80", 0},      // behind the last character
        {"\xF8\x88\x80\x80\x80", 0},  // five bytes
        {"\xE4\xB8\xAD after it \xD6\xD0", 0},
    };
    for (const auto& c : cases) EXPECT_EQ(checkUtf8(c.text), c.result) << testing::PrintToString(c.text);
}

// Text that already has the wanted form must come back unchanged, since converting it a second
// time would garble it.
TEST(Encoding, LeavesTextsThatAreInTheWantedForm) {
    EXPECT_EQ(gb2312ToUtf8("\xD6\xD0"), "中");
    EXPECT_EQ(gb2312ToUtf8("中"), "中");
    EXPECT_EQ(gb2312ToUtf8("abc"), "abc");
    EXPECT_EQ(utf8ToGb2312("中"), "\xD6\xD0");
    EXPECT_EQ(utf8ToGb2312("\xD6\xD0"), "\xD6\xD0");
}

TEST(Encoding, ConvertsOnBehindWhatItCannotConvert) {
    // The camera has no place in the code page and becomes one question mark. In the other
    // direction a bad byte, or a first byte without its second, becomes U+FFFD.
    EXPECT_EQ(utf8ToDbcs("a📷b"), "a?b");
    EXPECT_EQ(dbcsToUtf8("a\xFF\xD6\xD0"), "a\uFFFD中");
    EXPECT_EQ(dbcsToUtf8("a\xD6"), "a\uFFFD");
    const std::string text(10'000, '\xB0');  // longer than a block, so that one ends inside a character
    // The "a" in front moves the two-byte characters to odd offsets, so a block of even size ends
    // between the halves of one.
    EXPECT_EQ(utf8ToDbcs(dbcsToUtf8("a" + text)), "a" + text);
}

TEST(Encoding, KnowsCharacterSetsByNumber) {
    const char* names[] = {"gbk", "gb2312", "utf-8", "gbk", "utf-16", "gbk", "gbk"};
    // The names start at set -1, hence the + 1. Numbers without a set of their own, such as -1, 2
    // and 5, give "gbk".
    for (int set = -1; set <= 5; ++set) EXPECT_STREQ(charSetName(set), names[set + 1]);
    EXPECT_EQ(convertCharSet("\xD6\xD0", 0, 1), "中");
    EXPECT_EQ(convertCharSet(convertCharSet("a中", 1, 3), 3, 1), "a中");  // its zero bytes don't end the text
    EXPECT_EQ(reconvertedLength("a\xD6\xD0", 0), 3);
    // Counts bytes after conversion: the five bytes of UTF-8 become "a?", which is 2.
    EXPECT_EQ(reconvertedLength("a📷", 1), 2);
}

TEST(Encoding, ConvertsWideTexts) {
    EXPECT_EQ(stringToWideString("a中📷"), L"a中📷");
    EXPECT_EQ(wideToUtf8String(L"a中📷"), "a中📷");
    EXPECT_EQ(wideToDbcsString(L"a中📷"), "a\xD6\xD0?");
}

TEST(Encoding, ConvertsIntoABuffer) {
    char buffer[5];
    const auto convert = [&](const char* from, std::string source, const char* to, unsigned size) {
        // The filler shows which bytes a call has written, and that a refused call writes none.
        std::fill_n(buffer, sizeof buffer, 'x');
        const int result = convertCharset(from, source.data(), static_cast<int>(source.size()), to, buffer, size);
        return std::make_pair(result, std::string(buffer, sizeof buffer));
    };
    using testing::Pair;
    using namespace std::string_literals;
    // The character takes three bytes in UTF-8 and needs room for a terminator, so size 3 gives
    // -2. With room to spare, the rest up to the given size is zeroed.
    EXPECT_THAT(convert("gb2312", "\xD6\xD0", "utf-8", 5), Pair(0, "中\0\0"s));
    EXPECT_THAT(convert("gb2312", "\xD6\xD0", "utf-8", 3), Pair(-2, "xxxxx"));
    // The source ends at its zero byte, so "b" isn't converted. The fifth byte lies beyond the
    // given size and keeps its filler.
    EXPECT_THAT(convert("utf-8", "中\0b"s, "gb2312", 4), Pair(0, "\xD6\xD0\0\0x"s));
    // With the name in capitals the bytes come out as they went in and without a terminator, so a
    // size of 2 is enough.
    EXPECT_THAT(convert("GB2312", "\xD6\xD0", "utf-8", 2), Pair(0, "\xD6\xD0xxx"));
    EXPECT_THAT(convert("GB2312", "\xD6\xD0", "utf-8", 1), Pair(-2, "xxxxx"));
    EXPECT_EQ(convertCharset("gb2312", "a", -1, "utf-8", buffer, 5), -8);
    EXPECT_EQ(convertCharset("gb2312", "ab", 0, "utf-8", buffer, 5), 0);  // up to its end
    EXPECT_STREQ(buffer, "ab");
}
