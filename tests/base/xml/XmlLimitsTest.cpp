/*
 * Checks the limits on XML both through the parser and through the function that judges a text
 * against given settings. The first way uses the shared settings, the second a private copy with
 * tiny limits, where short texts are enough to reach the border. Further texts try to mislead the
 * count of elements or end in the middle of something.
 */
#include "base/xml/XmlLimits.h"

#include <gtest/gtest.h>

#include <string>

#include "base/Settings.h"
#include "base/xml/XmlDocument.h"

using namespace quenor;

namespace {

std::string repeated(const std::string& text, int count) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

std::string nested(int levels) { return repeated("<a>", levels) + repeated("</a>", levels); }

bool parses(const std::string& text) { return XmlDocument().parse(text); }

}  // namespace

TEST(XmlLimits, HoldUnlessTheSettingsSayOtherwise) {
    EXPECT_TRUE(parses(nested(64)));
    EXPECT_FALSE(parses(nested(65)));
    EXPECT_TRUE(parses("<r>" + repeated("<a/>", 199'999) + "</r>"));
    // The root is counted with its children, so this is 200,001 elements.
    EXPECT_FALSE(parses("<r>" + repeated("<a/>", 200'000) + "</r>"));
    EXPECT_TRUE(parses("<a/>" + std::string((8 << 20) - 4, ' ')));
    EXPECT_FALSE(parses("<a/>" + std::string((8 << 20) - 3, ' ')));

    Settings& settings = Settings::instance();
    settings.xmlDepth = 65;
    // One level more than the default is accepted at once, so the setting is read at the time of
    // the parse.
    EXPECT_TRUE(parses(nested(65)));
    settings = Settings();
}

TEST(XmlLimits, CountElementsAndNothingElse) {
    Settings two;
    // With both limits at two, a single element miscounted changes the result.
    two.xmlDepth = two.xmlElements = 2;
    // Each text has just two elements. What looks like a tag inside a value, a comment or a CDATA
    // section must not be counted.
    for (const char* text : {
             "<a><b/></a>",
             "<?xml version=\"1.0\" encoding='UTF-8'?><a b='<c><d>'/><!-- <c><d> --><e/>",
             "<a><![CDATA[<b><c>]]></a>",
             "<!DOCTYPE a><a b=\"/>\" c = '&#x41;&#65;'>x > y &amp; 'z</a><b/>",
         }) {
        EXPECT_TRUE(isWithinXmlLimits(text, two)) << text;
    }
    // Three elements are too many whether they are nested, side by side or mixed; the last text is
    // only two levels deep.
    for (const char* text : {"<a><b><c/></b></a>", "<a/><b/><c/>", "<a><b></b><c></c></a>"}) {
        EXPECT_FALSE(isWithinXmlLimits(text, two)) << text;
    }
}

TEST(XmlLimits, NoTextHidesItsElementsFromTheCount) {
    // What stands before the elements makes them look like a comment or a value to a reader that tells these apart
    // otherwise than the parser does. Parsed, each text would overflow the stack.
    for (const char* hidden : {
             "",
             "<a>&#<!--#41;",
             "<a>&#x<!--x41;",
             "<a b='&#x'><!--x41;'>",
             "<a b=\v'><!--'>",
             "<a b=\xEF\xBB\xBF'><!--'>",
             "<?xml version='\"' encoding=\"><!--\" ?>",
             "<?xml a='b version='><!--' ?>",
             "<?XML version='&#x'><!--x41;' ?>",
         }) {
        EXPECT_FALSE(parses(hidden + nested(100'000))) << hidden;
    }
}

TEST(XmlLimits, TextsThatAreCutOffGiveAnError) {
    for (const char* text : {"<a b='\xE4\xB8\xAD", "<a b='\xE4\xB8", "<a>\xE4", "<a b='1'", "<a", "<"}) {
        EXPECT_FALSE(parses(text)) << testing::PrintToString(text);
    }
}

TEST(XmlLimits, ManyAttributesDontKeepTheParserBusy) {
    std::string text = "<a";
    // The names all differ, so comparing each with those before it would take about 125 billion
    // comparisons.
    for (int i = 0; i < 500'000; ++i) text += " a" + std::to_string(i) + "=''";
    EXPECT_FALSE(parses(text + "/>"));  // would take an hour
}
