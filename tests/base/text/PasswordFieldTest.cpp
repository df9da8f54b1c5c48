#include "base/text/PasswordField.h"

#include <gtest/gtest.h>

#include "base/Settings.h"

using namespace quenor;

namespace {

class PasswordField : public testing::Test {
protected:
    ~PasswordField() override { Settings::instance().passwordFieldKey.clear(); }
    std::string text_ = "old";
};

}  // namespace

TEST_F(PasswordField, RefusesWithoutAKeyOfTheRightLength) {
    for (const char* key : {"", "too short"}) {
        Settings::instance().passwordFieldKey = key;
        EXPECT_FALSE(encodePasswordField("secret", text_));
        EXPECT_FALSE(decodePasswordField("c2VjcmV0", text_));
        EXPECT_EQ(text_, "old");
        EXPECT_TRUE(encodePasswordField("", text_));
        EXPECT_EQ(text_, "");
        text_ = "old";
    }
}

TEST_F(PasswordField, EnciphersWithAClosingZero) {
    Settings::instance().passwordFieldKey = "0123456789abcdefghijklmnopqrstuvwxyz";
    ASSERT_TRUE(encodePasswordField("admin", text_));
    EXPECT_EQ(text_, "1uLDtUqM");  // as another implementation has it

    for (const char* plain : {"a", "ab", "a longer password with blanks, 中文"}) {
        std::string back;
        ASSERT_TRUE(encodePasswordField(plain, text_));
        EXPECT_TRUE(decodePasswordField(text_, back));
        EXPECT_EQ(back, plain);
    }
    EXPECT_FALSE(decodePasswordField("no base64!", text_));
}

TEST(Rc4, GivesThePublishedResults) {
    EXPECT_EQ(rc4Crypt("Key", "Plaintext"), "\xBB\xF3\x16\xE8\xD9\x40\xAF\x0A\xD3");
    EXPECT_EQ(rc4Crypt("Wiki", "pedia"), "\x10\x21\xBF\x04\x20");
    EXPECT_EQ(rc4Crypt("Secret", ""), "");
}
