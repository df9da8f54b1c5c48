/*
 * Checks reading of INI files by writing a text to a temporary folder and asking for its values.
 * Names match in any letter case, values come back as UTF-8 whatever the file's encoding, and a
 * missing value or file gives the caller's default.
 */
#include "base/text/IniFile.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/TempFolder.h"

using namespace quenor;

namespace {

class IniFileTest : public testing::Test {
protected:
    IniFile read(const std::string& text) {
        const std::string path = folder_ / "test.ini";
        // Binary mode keeps line ends and byte-order marks as given. Each call replaces the file
        // of the one before.
        std::ofstream(path, std::ios::binary) << text;
        return IniFile(path);
    }

    const TempFolder folder_;
};

}  // namespace

TEST_F(IniFileTest, FindsValuesWithoutRegardToLetterCase) {
    // Blanks are trimmed outside quotes but kept inside a matching pair; unlike quotes stay in the
    // value. The first "=" splits a line, and the first of two equal names wins.
    const IniFile ini = read(
        "stray=1\r\n[LANGUAGE]\r\nlanguage = 2 \r\n; language=3\r\n[ Default ]\r\n"
        "Gateway=\"  10.0.0.1 \"\r\nName='a=b\"\r\nGATEWAY=later\r\nisSupport=\r\nno value\r\n");
    EXPECT_EQ(ini.getInt("language", "LANGUAGE", 1), 2);
    EXPECT_EQ(ini.getText("DEFAULT", "gateway"), "  10.0.0.1 ");
    EXPECT_EQ(ini.getText("DEFAULT", "name"), "'a=b\"");
    EXPECT_EQ(ini.getText("DEFAULT", "language", "none"), "none");
    EXPECT_EQ(ini.getText("DEFAULT", "isSupport", "none"), "");
    // An empty value gives the default as a number, though it is found as text. A value that is no
    // number gives 0.
    EXPECT_EQ(ini.getInt("DEFAULT", "isSupport", 5), 5);
    EXPECT_EQ(ini.getInt("DEFAULT", "name", 5), 0);
}

TEST_F(IniFileTest, ReadsBothCharacterSetsAndCutsBetweenCharacters) {
    EXPECT_EQ(read("\xEF\xBB\xBF[UI_1]\na=中文").getText("ui_1", "a"), "中文");
    EXPECT_EQ(read("[UI_1]\na=\xD6\xD0\xCE\xC4").getText("ui_1", "a"), "中文");
    std::string little = "\xFF\xFE", big = "\xFE\xFF";  // as Windows saves "Unicode"
    for (const char16_t unit : std::u16string_view(u"[UI_1]\r\na=中文\r\n")) {
        const char low = static_cast<char>(unit), high = static_cast<char>(unit >> 8);
        little += {low, high};
        big += {high, low};
    }
    EXPECT_EQ(read(little).getText("ui_1", "a"), "中文");
    EXPECT_EQ(read(big).getText("ui_1", "a"), "中文");
    std::string text;
    for (int i = 0; i < 300; ++i) text += "中";
    // 300 characters of three bytes each are cut to 255 characters, which is 765 bytes, and none
    // is split.
    EXPECT_EQ(read("[UI_1]\na=" + text).getText("ui_1", "a"), text.substr(0, 255 * 3));
}

TEST_F(IniFileTest, HasNoValuesWithoutAFile) {
    EXPECT_EQ(IniFile("/no/such/file.ini").getInt("LANGUAGE", "language", 1), 1);
    // A folder can't be read as a file and has no values either.
    EXPECT_EQ(IniFile("/").getText("LANGUAGE", "language"), "");
}
