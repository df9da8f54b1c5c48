#include "pelorus/messages/PTZOperationInfo.h"

#include <gtest/gtest.h>

#include <array>

#include "pelorus/domain/DomainXml.h"

namespace pelorus {
namespace {

using States = std::array<std::uint8_t, 4>;

States statesOf(const PTZOperationInfo& operation) {
    States states{9, 9, 9, 9};
    EXPECT_TRUE(operation.getAlarmIOStateList(states.data(), 4));
    return states;
}

TEST(PTZOperationInfo, HasThreeAlarmInputs) {
    PTZOperationInfo operation;
    const States given{1, 2, 3, 4};
    EXPECT_TRUE(operation.setAlarmIOStateList(given.data(), 3));
    EXPECT_FALSE(operation.setAlarmIOStateList(given.data() + 1, 4));
    EXPECT_FALSE(operation.setAlarmIOStateList(given.data() + 1, -1));
    EXPECT_FALSE(operation.setAlarmIOStateList(nullptr, 1));
    EXPECT_EQ(statesOf(operation), (States{1, 2, 3, 9}));
    EXPECT_TRUE(operation.setAlarmIOStateList(given.data() + 3, 1));
    EXPECT_EQ(statesOf(operation), (States{4, 2, 3, 9}));

    States small{};
    EXPECT_FALSE(operation.getAlarmIOStateList(small.data(), 2));
    EXPECT_EQ(small, States{});
    EXPECT_FALSE(operation.getAlarmIOStateList(nullptr, 3));
}

TEST(PTZOperationInfo, ReadsThreeAlarmInputsHoweverManyCome) {
    const std::string list = "<PTZOperationInfo><AlarmIOStateList>";
    const std::string end = "</AlarmIOStateList></PTZOperationInfo>";
    const auto state = [](int value) { return "<AlarmIOState AlarmIOState='" + std::to_string(value) + "'/>"; };
    const std::pair<std::string, States> table[] = {
        {"<PTZOperationInfo/>", {0, 0, 0, 9}},
        {list + state(7) + end, {7, 0, 0, 9}},
        {list + "<AlarmIOState/><Other AlarmIOState='5'/>" + state(300) + end, {0, 44, 0, 9}},
        {list + state(1) + state(2) + state(3) + state(4) + end, {1, 2, 3, 9}},
    };
    for (const auto& [text, states] : table) {
        PTZOperationInfo operation;
        EXPECT_TRUE(PTZOperationInfoXml().parseXmlString(text, operation));
        EXPECT_EQ(statesOf(operation), states) << text;
    }
}

}  // namespace
}  // namespace pelorus
