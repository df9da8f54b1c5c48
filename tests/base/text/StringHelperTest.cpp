#include "base/text/StringHelper.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace quenor;
using testing::ElementsAre;

TEST(StringHelper, SplitsAndKeepsTheLastPiece) {
    StringHelper text("a\\b\\c");
    EXPECT_THAT(text.split("\\"), ElementsAre("a", "b", "c"));
    EXPECT_THAT(text.split("\\"), ElementsAre("c"));

    text.setString("a,b,");
    EXPECT_THAT(text.splitLimited(",", 0), ElementsAre());
    EXPECT_THAT(text.splitLimited(",", 2), ElementsAre("a", "b,"));
    EXPECT_THAT(text.split(","), ElementsAre("b", ""));
    EXPECT_THAT(text.split(","), ElementsAre(""));

    std::string head = "old", tail = "old";
    text.setString("ab");
    EXPECT_FALSE(text.splitFirst("", head, tail));
    EXPECT_EQ(head + tail, "oldold");
}

TEST(StringHelper, ExtractsBetweenMarkers) {
    const struct {
        const char* text;
        const char* begin;
        const char* end;
        bool found;
        const char* value;
        const char* rest;
    } cases[] = {
        {"x<v>y", "<", ">", true, "v", "xy"},     {"x<v", "<", ">", true, "v", "x"},
        {"x<v>y", "", ">", true, "x<v", "y"},     {"x<v>y", "<", "", true, "v>y", "x"},
        {"x>v<w>y", "<", ">", true, "w", "x>vy"}, {"xv>y", "<", ">", false, "", "xv>y"},
        {"<", "<", "", false, "", "<"},
    };
    for (const auto& c : cases) {
        StringHelper text(c.text);
        std::string value = "old";
        EXPECT_EQ(text.extract(c.begin, c.end, value, true), c.found) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
        EXPECT_THAT(text.split(""), ElementsAre(c.rest));
    }
    int number = 7;
    EXPECT_FALSE(StringHelper("id=12;").extractInt("no=", ";", number, false));
    EXPECT_EQ(number, 7);
    EXPECT_TRUE(StringHelper("id=12;").extractInt("id=", ";", number, false));
    EXPECT_EQ(number, 12);
}

TEST(StringHelper, ExtractsAtLineBounds) {
    std::string value;
    StringHelper text("a: 1\r\nb: 2\r\nc: 3 b: 4");
    EXPECT_TRUE(text.extractLine(true, true, "b: ", "2", value, false));
    EXPECT_FALSE(text.extractLine(true, false, ": ", "\r", value, false));
    EXPECT_FALSE(text.extractLine(false, true, "c: ", " ", value, true));
    EXPECT_EQ(value, "3");
    EXPECT_TRUE(text.contains("c: 3"));
    EXPECT_FALSE(text.contains('x'));
}

TEST(StringHelper, TrimsOneCharacter) {
    EXPECT_EQ(StringHelper::trim("**ab**", '*', true, true), "ab");
    EXPECT_EQ(StringHelper::trim("**ab**", '*', true, false), "ab**");
    EXPECT_EQ(StringHelper::trim("**ab**", '*', false, true), "**ab");
    EXPECT_EQ(StringHelper::trim("***", '*', true, true), "***");
    EXPECT_TRUE(StringHelper::equalsIgnoreCase("Abc", "aBC"));
}
