/*
 * Checks the XML parser and printer on the limits for size, depth and tags, on broken and odd
 * input, and on what is preserved between reading and printing. The helpers build large texts from
 * repeated pieces and use a new document for each parse. The limits come from settings that the
 * whole program shares, so a test that changes them puts the defaults back at its end.
 */
#include "base/xml/XmlDocument.h"

#include <gtest/gtest.h>

#include <string>

#include "base/Settings.h"

using namespace quenor;

namespace {

std::string repeated(const std::string& text, int count) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

std::string nested(int levels) { return repeated("<a>", levels) + repeated("</a>", levels); }

bool parses(const std::string& text) { return XmlDocument().parse(text); }

/// The value of the first element's attribute "a".
std::string valueIn(const std::string& text) {
    XmlDocument document;
    EXPECT_TRUE(document.parse(text)) << text;
    // The value is turned into the returned string before the document is destroyed.
    return document.root().attribute("a").value();
}

std::string reprinted(const std::string& text) {
    XmlDocument document;
    EXPECT_TRUE(document.parse(text)) << text;
    return printXml(document.root());
}

}  // namespace

TEST(XmlLimits, HoldUnlessTheSettingsSayOtherwise) {
    EXPECT_TRUE(parses(nested(64)));
    EXPECT_FALSE(parses(nested(65)));
    // Opening and closing tags count one each and an empty element counts one: 399,998 + 2 =
    // 400,000, which is just allowed.
    EXPECT_TRUE(parses("<r>" + repeated("<a/>", 399'998) + "</r>"));
    EXPECT_FALSE(parses("<r>" + repeated("<a/>", 399'999) + "</r>"));
    // The element takes 4 bytes, so the text is exactly 8 MiB long; the next one is a byte longer.
    EXPECT_TRUE(parses("<a/>" + std::string((8 << 20) - 4, ' ')));
    EXPECT_FALSE(parses("<a/>" + std::string((8 << 20) - 3, ' ')));

    Settings& settings = Settings::instance();
    settings.xmlDepth = 65;
    EXPECT_TRUE(parses(nested(65)));
    // The checks above don't end the test when they fail, so this line is reached and later tests
    // get the default limits.
    settings = Settings();
}

TEST(XmlLimits, AnswersMayBeAsLongAsMessages) {
    Settings& settings = Settings::instance();
    settings.xmlBytes = 1000;
    settings.xmlTags = 100;
    // Messages may be twice as long as other XML here, and the tag limit for answers grows in the
    // same ratio: 100 becomes 200, which is 198 elements and the two tags of the root.
    settings.messageBytes = 2000;
    const auto parses = [](const std::string& text) { return XmlDocument().parse(text, XmlDocument::Origin::answer); };
    EXPECT_TRUE(parses("<a/>" + std::string(1996, ' ')));
    EXPECT_FALSE(parses("<a/>" + std::string(1997, ' ')));
    EXPECT_TRUE(parses("<r>" + repeated("<a/>", 198) + "</r>"));
    EXPECT_FALSE(parses("<r>" + repeated("<a/>", 199) + "</r>"));
    settings = Settings();
}

TEST(XmlLimits, NoTextHidesItsElementsFromTheCount) {
    // What stands before the elements makes them look like a comment or a value to a careless reader.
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
        // A text that slipped past the count would be parsed to a depth of 100,000 where 64 are
        // allowed.
        EXPECT_FALSE(parses(hidden + nested(100'000))) << hidden;
    }
}

TEST(XmlDocument, TextsThatAreCutOffGiveAnError) {
    // Some texts end inside a letter of three bytes; a reader that trusts the first byte for the
    // length would run past the end.
    for (const char* text : {"<a b='\xE4\xB8\xAD", "<a b='\xE4\xB8", "<a>\xE4", "<a b='1'", "<a", "<"}) {
        EXPECT_FALSE(parses(text)) << testing::PrintToString(text);
    }
}

TEST(XmlDocument, ManyAttributesDontKeepTheParserBusy) {
    std::string text = "<a";
    for (int i = 0; i < 500'000; ++i) text += " a" + std::to_string(i) + "=''";
    EXPECT_TRUE(parses(text + "/>"));  // takes an hour where each is looked for among the others
}

TEST(XmlDocument, ReadsWhatDevicesSend) {
    for (const char* text : {
             "<r a='1'/>",
             "<r a=\"1\"></r>",
             "\r\n <?xml version=\"1.0\" encoding=\"GB2312\" ?>\r\n<!DOCTYPE r><!-- <r a='2'/> --><r a = '1' />\n",
             "\xEF\xBB\xBF<?xml version='1.0'?><r a='1'>text<b/></r>",
             "<r a='&#49;'/><r a='2'/>",
             "<r a='1'/> behind <!-- it -->",
         }) {
        EXPECT_EQ(valueIn(text), "1") << text;
    }
    // Known entities and character numbers are replaced, an unknown entity stays as written, and
    // line ends inside the value are kept.
    EXPECT_EQ(valueIn("<r a='&lt;&gt;&amp;&quot;&apos;&#x4E2D;&other;\r\n\t\"'/>"), "<>&\"'\u4E2D&other;\r\n\t\"");
    // Every letter of two bytes in code page 936 comes as it was sent, whatever its second byte is.
    for (int second = 0x40; second <= 0xFE; ++second) {
        // 0x7F is no second byte in this code page. The others include ASCII letters and signs
        // such as the backslash, which must not be taken for characters of their own.
        if (second == 0x7F) continue;
        const std::string letter{'\xB0', static_cast<char>(second)};
        EXPECT_EQ(valueIn("<?xml version='1.0' encoding='gb2312'?><r a='" + letter + "'/>"), letter) << second;
    }
}

TEST(XmlDocument, PrintsWhatItRead) {
    const std::string text =
        "<r a=\"1\">\n\t<!-- why -->\n\t<b>some &lt;text&gt;</b>\n\t<c>\n\t\t<d />\n\t</c>\n\t<e>more\n\t\t<f />\n"
        "\t\tand more</e>\n</r>\n";
    EXPECT_EQ(reprinted(text), text);
    // The quotes are chosen by the value: one that holds a double quote is put in single quotes.
    EXPECT_EQ(reprinted("<r a='&quot;' b='&apos;'/>"), "<r a='&quot;' b=\"&apos;\" />\n");
    // The CDATA section itself is not kept; its content comes back as escaped text with the same
    // meaning.
    EXPECT_EQ(reprinted("<r><![CDATA[<b>]]></r>"), "<r>&lt;b&gt;</r>\n");
    // Without a declared encoding, bytes that are not UTF-8 still pass through unchanged.
    EXPECT_EQ(reprinted("<r a='\xD6\xD0'>\xD6\xD0</r>"), "<r a=\"\xD6\xD0\">\xD6\xD0</r>\n");
}
