#include "pelorus/controller/CommandTable.h"

#include <gtest/gtest.h>

#include <fstream>
#include <regex>
#include <string>

namespace pelorus {
namespace {

TEST(CommandTableTest, KnowsEveryCommandOnce) {
    int known = 0;
    for (int command = -1; command < 100'000; ++command) known += findCommandResponse(command).has_value();
    EXPECT_EQ(known, 460);
    EXPECT_EQ(findCommandResponse(11001), 11002);
    EXPECT_EQ(findCommandResponse(11007), 10000);
    EXPECT_EQ(findCommandResponse(14006), 14006);
    EXPECT_EQ(findCommandResponse(10000), std::nullopt);
}

TEST(CommandTableTest, AgreesWithTheOperations) {
    std::ifstream table(TEST_FOLDER "/pelorus/controller/operations.txt");
    const std::regex row(R"(^\w+\(.*?\) +(\d{5}) (\d{5}) .*)");
    std::smatch found;
    int rows = 0;
    for (std::string line; std::getline(table, line);) {
        if (!std::regex_match(line, found, row)) continue;
        EXPECT_EQ(findCommandResponse(std::stoi(found[1])), std::stoi(found[2])) << line;
        ++rows;
    }
    EXPECT_GT(rows, 360);
}

}  // namespace
}  // namespace pelorus
