#include "base/text/KeyValueText.h"

#include <gtest/gtest.h>

using namespace quenor;

TEST(KeyValueText, ParsesTheFirstTwoPieces) {
    KeyValueText pair("old", 1);
    EXPECT_EQ(pair.parse("abc", "="), -8);
    EXPECT_EQ(pair.parse("", "="), -8);
    EXPECT_EQ(pair, KeyValueText("old", "1"));

    const struct {
        const char* text;
        const char* separator;
        KeyValueText result;
    } cases[] = {{"a=b=c", "=", {"a", "b"}},
                 {"a=", "=", {"a", ""}},
                 {"=b", "=", {"", "b"}},
                 {"a\r=b\r\n", "=", {"a", "b\n"}},
                 {"a=b", "", {"a=b", "a=b"}}};
    for (const auto& c : cases) {
        EXPECT_EQ(pair.parse(c.text, c.separator), 0);
        EXPECT_EQ(pair, c.result) << c.text;
    }
    EXPECT_EQ(KeyValueText("k", "v").join("="), "k=v");
}

TEST(KeyValueText, HoldsNumbersAsText) {
    KeyValueText pair("k", 42);
    int whole = 0;
    double fraction = 0;
    EXPECT_TRUE(pair.getValue(&whole));
    EXPECT_EQ(whole, 42);
    pair.setValue(1.5);
    EXPECT_EQ(pair.getValue(), "1.500000");
    EXPECT_TRUE(pair.getValue(&fraction));
    EXPECT_EQ(fraction, 1.5);
    pair.setValue("abc");
    EXPECT_TRUE(pair.getValue(&whole));
    EXPECT_EQ(whole, 0);
}
