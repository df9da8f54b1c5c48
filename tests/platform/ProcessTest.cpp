#include "platform/Process.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/Program.h"
#include "platform/Signals.h"
#include "tests/TempFolder.h"

using namespace quenor;

TEST(Process, HandsArgumentsOverAsTheyAre) {
    const TempFolder folder;
    const std::string path = folder / "argument";
    const std::string argument = "a b; exit 7 $(exit 8) '\" \n*";
    // The inner shell writes its second argument; no other one may have looked at it.
    EXPECT_EQ(runProgram("sh", {"-c", "printf %s \"$2\" > \"$1\"", "sh", path, argument}), 0);
    std::ifstream file(path);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), argument);
}

TEST(Process, TellsHowAProgramEnded) {
    EXPECT_EQ(runProgram("sh", {"-c", "exit 3"}), 3);
    EXPECT_EQ(runProgram("sh", {"-c", "kill -9 $$"}), 128 + 9);
    EXPECT_EQ(runProgram("/no/such/program", {}), -1);
}

TEST(Process, TellsTheResultToAnApplicationThatIgnoresItsChildren) {
    const auto before = std::signal(SIGCHLD, SIG_IGN);
    EXPECT_EQ(runProgram("sh", {"-c", "exit 3"}), 3);
    EXPECT_EQ(runProgram("/no/such/program", {}), -1);
    std::signal(SIGCHLD, before);
}

TEST(Process, GivesAProgramItsSignals) {
    const SignalsBlocked blocked;
    const auto before = std::signal(SIGTERM, SIG_IGN);
    EXPECT_EQ(runProgram("sh", {"-c", "kill -TERM $$; exit 3"}), 128 + SIGTERM);
    std::signal(SIGTERM, before);
}

TEST(Program, LiesInItsFolder) {
    const std::string folder = programFolder();
    EXPECT_TRUE(folder.starts_with('/') && folder.ends_with('/')) << folder;
    EXPECT_TRUE(std::filesystem::exists(folder + "platform_tests"));
}
