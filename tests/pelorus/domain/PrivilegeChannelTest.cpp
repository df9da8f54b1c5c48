#include "pelorus/domain/PrivilegeChannel.h"

#include <gtest/gtest.h>

namespace pelorus {
namespace {

TEST(PrivilegeChannelTest, JoinsNameAndChannelAndTakesThemApart) {
    constexpr struct {
        const char* name;
        const char* base;
        std::int32_t channel;
    } table[] = {{"Preview_CH3", "Preview", 3}, {"A_CH1_CH12", "A_CH1", 12}, {"Name_CH-1", "Name", -1}};
    for (const auto& [name, base, channel] : table) {
        std::string text;
        appendChannelSuffix(base, channel, text);
        EXPECT_EQ(text, name);
        std::int32_t number = 0;
        EXPECT_TRUE(splitChannelSuffix(text, text, number));
        EXPECT_EQ(text, base);
        EXPECT_EQ(number, channel);
    }
}

TEST(PrivilegeChannelTest, KnowsWhatHasNoChannel) {
    std::string base = "as it was";
    std::int32_t channel = 7;
    for (const char* name : {"Preview", "Preview_C", "Preview_CH99999999999"}) {
        EXPECT_FALSE(splitChannelSuffix(name, base, channel)) << name;
        EXPECT_EQ(base, "as it was");
        EXPECT_EQ(channel, 7);
    }
    EXPECT_TRUE(splitChannelSuffix("Preview_CH", base, channel));
    EXPECT_EQ(base, "Preview");
    EXPECT_EQ(channel, 0);
}

}  // namespace
}  // namespace pelorus
