#include "base/log/DebugPrinter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/log/Messages.h"
#include "tests/base/log/DebugLines.h"

using namespace quenor;
using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;

TEST(DebugPrinter, IsSilentUnlessAsked) {
    const DebugLines lines(0);
    EXPECT_EQ(DebugPrinter::print(1, "hidden"), 0);
    debugMessage("hidden");
    EXPECT_EQ(lines.get(), "");
}

TEST(DebugPrinter, PrintsUpToItsLevel) {
    const DebugLines lines(2);
    EXPECT_EQ(DebugPrinter::print(1, "%s;", "100%d"), 6);
    EXPECT_EQ(DebugPrinter::print(2, "notice"), 6);
    EXPECT_EQ(DebugPrinter::print(3, "trace"), 0);
    DebugPrintSettings::instance().setEnabled(false);
    EXPECT_EQ(DebugPrinter::print(1, "off"), 0);
    DebugPrintSettings::instance().setEnabled(true);
    EXPECT_EQ(lines.get(), "100%d;notice");
}

TEST(DebugPrinter, CutsLongLines) {
    const DebugLines lines;
    EXPECT_EQ(DebugPrinter::print(1, "%s", std::string(3000, 'x').c_str()), -1);
    EXPECT_EQ(lines.get(), std::string(2047, 'x'));
}

TEST(Messages, TellTimePlaceAndThread) {
    const DebugLines lines;
    debugMessage("opened", "camera.cpp", 12);
    const std::string time = "[0-9]+-[0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+";
    EXPECT_THAT(lines.get(),
                MatchesRegex("Debug message\\(" + time + "\\),opened in:camera.cpp line:12,threadId=[0-9]+\n"));
    errorMessage("failed");
    EXPECT_THAT(lines.get(), HasSubstr("\nError message("));
    EXPECT_THAT(lines.get(), HasSubstr("DebugPrinterTest.cpp line:"));
}

TEST(Messages, AreFormatted) {
    const struct {
        std::string text;
        std::string shown;
    } cases[] = {{"line\n", "),line in:"},
                 {"\n", "),\n in:"},
                 {std::string(1024, 'x'), "x in:"},
                 {std::string(1025, 'x'), "),too many message, cannot print in:"}};
    for (const auto& c : cases) {
        const DebugLines lines;
        SourceLocation().format("%s", c.text.c_str());
        EXPECT_THAT(lines.get(), HasSubstr(c.shown));
    }
}
