#include "base/text/Strings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace quenor;
using testing::ElementsAre;

TEST(Strings, SplitsIntoPieces) {
    const auto split = [](const char* text, const char* separator) {
        std::vector<std::string> pieces{"before"};
        splitString(text, pieces, separator);
        return pieces;
    };
    EXPECT_THAT(split("", ","), ElementsAre("before"));
    EXPECT_THAT(split("abc", ","), ElementsAre("before", "abc"));
    EXPECT_THAT(split(",a,,b,", ","), ElementsAre("before", "", "a", "", "b", ""));
    EXPECT_THAT(split("a--b--", "--"), ElementsAre("before", "a", "b", ""));
    EXPECT_THAT(split("ab", ""), ElementsAre("before", "ab"));
}

TEST(Strings, Trims) {
    EXPECT_EQ(trimString("\r  x y \r\n", " "), "x y \n");
    EXPECT_EQ(trimString(" ;\r; ", " ;"), "");
    EXPECT_EQ(trimString("", " "), "");
    EXPECT_EQ(trimString(" a\r ", ""), " a ");
}

TEST(Strings, ReadsAndWritesKeysAndValues) {
    std::string key = "old", value = "old";
    EXPECT_FALSE(parseKeyValueLine("# name=1", key, value));
    EXPECT_FALSE(parseKeyValueLine("name", key, value));
    EXPECT_EQ(key + value, "oldold");
    EXPECT_TRUE(parseKeyValueLine("name = cam 1 = a\r", key, value));
    EXPECT_EQ(key + "|" + value, "name|cam 1 = a");
    EXPECT_TRUE(parseKeyValueLine("name=", key, value));
    EXPECT_EQ(value, "");

    std::string text;
    EXPECT_FALSE(appendKeyValueLine(text, "", "1"));
    EXPECT_TRUE(appendKeyValueLine(text, "LongName", "1"));
    EXPECT_TRUE(appendKeyValueLine(text, "Name", "2"));
    text += "  Other = 3\r\nEmpty\nLast=4";
    EXPECT_EQ(getKeyValue(text, "Name"), "2");  // not the one inside "LongName"
    EXPECT_EQ(getKeyValue(text, "Other"), "3");
    EXPECT_EQ(getKeyValue(text, "Empty"), "");  // not the value of the next line
    EXPECT_EQ(getKeyValue(text, "Last"), "4");
}

TEST(Strings, StripsComments) {
    std::string text = "a=1 # x";
    stripComments(text);
    EXPECT_EQ(text, "a=1 ");
    text = "#x#\nb=2#y\n\tc = 3";
    stripComments(text);
    EXPECT_EQ(text, "\nb=2\n\tc = 3");
    removeTabs(text);
    removeBlanks(text);
    EXPECT_EQ(text, "\nb=2\nc=3");
}

TEST(Strings, TellsBalancedMarkers) {
    for (const char* text : {"[a]", "x[a] [b]y"}) EXPECT_TRUE(isBalanced(text, "[", "]")) << text;
    for (const char* text : {"", "a", "[a", "a]", "][", "[[a]", "[a]]", "[a][", "[[a]]", "[a][[b]"}) {
        EXPECT_FALSE(isBalanced(text, "[", "]")) << text;
    }
    EXPECT_TRUE(isBalanced("<!--a-->", "<!--", "-->"));
}

TEST(Strings, ChangesAsciiLettersOnly) {
    std::string text = "aZ[@{`\xC4\xE4";
    EXPECT_EQ(toUpperString(text), "AZ[@{`\xC4\xE4");
    EXPECT_EQ(toLowerString(text), "az[@{`\xC4\xE4");
    EXPECT_EQ(text, "az[@{`\xC4\xE4");
    EXPECT_TRUE(equalsIgnoreCase("Abc", "aBC"));
    EXPECT_FALSE(equalsIgnoreCase("abc", "abcd"));
    EXPECT_FALSE(equalsIgnoreCase("\xC4", "\xE4"));
}

TEST(Strings, TellsDigitsAndWhatFollows) {
    EXPECT_TRUE(isDigits(""));
    EXPECT_TRUE(isDigits("0129"));
    EXPECT_FALSE(isDigits("12a"));
    EXPECT_FALSE(isDigits("-1"));
    EXPECT_EQ(textAfter("a->b->c", "->"), "b->c");
    EXPECT_EQ(textAfter("abc", "x"), "");
}
