#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/Process.h"
#include "tests/TempFolder.h"

namespace quenor {

/// Runs the present test once more in namespaces of its own, where nothing that it sends reaches anybody, after a shell
/// script has built a network there. True there, false for the test outside.
///
/// Temporary files lie in a folder of its own, "$TMPDIR". Mounts belong there and nowhere else: the program, or
/// somebody's files, may lie anywhere.
inline bool isInNamespace(const std::string& script) {
    if (std::getenv("VEX_TEST_NAMESPACE")) return true;
    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    const std::string filter = std::string("--gtest_filter=") + test->test_suite_name() + '.' + test->name();
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    const TempFolder folder;
    const std::string commands = "set -e\nip link set lo up\n" + script + "\n\"$@\"\n";
    EXPECT_EQ(runProgram("unshare", {"-rnmpf", "--mount-proc", "--kill-child", "env", "VEX_TEST_NAMESPACE=1",
                                     "TMPDIR=" + folder.path(), "sh", "-c", commands, "sh", program, filter}),
              0);
    return false;
}

}  // namespace quenor
