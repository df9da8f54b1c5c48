#include "vexcore/storage/ClockWatch.h"

#include <gtest/gtest.h>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "tests/ScriptProgram.h"
#include "tests/TempFolder.h"
#include "vexcore/disks/DiskMaker.h"

using namespace vexcore;
using quenor::Second;

/// Otherwise a computer whose clock is a year ahead deletes all that is there for its age.
TEST(ClockWatch, RemembersTheTimeOnAServerThatIsFull) {
    const TempFolder folder;
    quenor::ClockShift clock;
    const auto look = [&](ClockWatch& watch, const std::vector<std::string>& options) {
        std::vector<std::string> words{folder / ""};
        words.insert(words.end(), options.begin(), options.end());
        ScriptProgram server("vexcore/disks/ftp_server.py", words);
        const auto disk = findDisk(DiskKind::Ftp, "me(p@ss()@ftp://127.0.0.1:" + server.readLine() + "/");
        return watch.look(*disk, disk->root());
    };
    ClockWatch watch;
    EXPECT_FALSE(look(watch, {}));
    clock.advance(100 * Second);
    EXPECT_FALSE(look(watch, {"--largest", "0"}));
    clock.setWall(quenor::Clock::wall() + 365 * quenor::MicrosecondsPerDay);
    ClockWatch next;
    EXPECT_TRUE(look(next, {}));
    EXPECT_FALSE(next.isTrusted());
}
