/*
 * Checks that a command runs only when Settings::systemCommands holds it, and that a refused one
 * returns -1, leaves no trace on disk and is reported in the debug output.
 */
#include "base/log/SystemCommand.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "base/Settings.h"
#include "tests/TempFolder.h"
#include "tests/base/log/DebugLines.h"

using namespace quenor;

TEST(SystemCommand, RunsOnlyWhatTheSettingsName) {
    const TempFolder folder;
    // The space shows that an argument reaches the program in one piece, without quotes.
    const std::string made = folder / "a b";
    const std::string line = "touch '" + made + "'";
    const DebugLines lines;

    EXPECT_TRUE(Settings().systemCommands.empty());
    EXPECT_EQ(runSystemCommand("touch", {made}), -1);
    EXPECT_EQ(runSystemCommand(line.c_str()), -1);
    Settings::instance().systemCommands = {"touch"};
    // The name of a program allows the call with separate arguments, not a whole shell line that
    // begins with it; such a line has to be listed word for word.
    EXPECT_EQ(runSystemCommand(line.c_str()), -1);
    EXPECT_FALSE(std::filesystem::exists(made));
    EXPECT_THAT(lines.get(), testing::HasSubstr("\"touch\" was not run: Settings::systemCommands doesn't name it\n"));

    EXPECT_EQ(runSystemCommand("touch", {made}), 0);
    EXPECT_TRUE(std::filesystem::remove(made));
    Settings::instance().systemCommands = {line};
    EXPECT_EQ(runSystemCommand(line.c_str()), 0);
    EXPECT_TRUE(std::filesystem::exists(made));
    Settings::instance().systemCommands.clear();
}
