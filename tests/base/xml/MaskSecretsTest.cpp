/*
 * Compares texts before and after the values of named attributes are replaced by three stars, for
 * complete markup and for fragments.
 */
#include "base/xml/MaskSecrets.h"

#include <gtest/gtest.h>

namespace quenor {
namespace {

TEST(MaskSecretsTest, HidesTheValuesAloneHoweverTheyAreWritten) {
    // The new value stands in double quotes whatever stood there, and blanks behind the equals
    // sign go. Values that are cut off are masked too.
    constexpr struct {
        const char* text;
        const char* masked;
    } table[] = {
        {"", ""},
        {"<User Port=\"8\" Password=\"s'>e\" IP=\"x\"/>", "<User Port=\"8\" Password=\"***\" IP=\"x\"/>"},
        {"<User Password = 's\"e' IP='x'/>", "<User Password =\"***\" IP='x'/>"},
        {"<User\tPassword=s />", "<User\tPassword=\"***\" />"},
        {"<User Password=\"\"/>", "<User Password=\"***\"/>"},
        {"<User IP=' Password=\"se", "<User IP=' Password=\"***\""},
        {"Password=", "Password=\"***\""},
        {"<A PasswordLevel=\"3\"/>", "<A PasswordLevel=\"3\"/>"},
    };
    // Names match as a whole: "PasswordLevel" stays readable.
    constexpr std::string_view names[] = {"Key", "Password"};
    for (const auto& [text, masked] : table) EXPECT_EQ(maskSecrets(text, names), masked);
}

}  // namespace
}  // namespace quenor
