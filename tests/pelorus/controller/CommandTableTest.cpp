#include "pelorus/controller/CommandTable.h"

#include <gtest/gtest.h>

namespace pelorus {
namespace {

// The operations' tests try the others.
TEST(CommandTableTest, KnowsEachKindOfAnswer) {
    EXPECT_EQ(findCommandResponse(11001), 11002);
    EXPECT_EQ(findCommandResponse(11007), 10000);
    EXPECT_EQ(findCommandResponse(14006), 14006);
    EXPECT_EQ(findCommandResponse(10000), std::nullopt);
    EXPECT_EQ(findCommandResponse(-1), std::nullopt);
}

}  // namespace
}  // namespace pelorus
