#include "vexcore/storage/ClockWatch.h"

#include <gtest/gtest.h>

#include <optional>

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

/// Otherwise each night without the recorder counts as a jump until that date has come, or a jump is believed at once.
TEST(ClockWatch, KnowsTheTimeThoughTheDiskHasRecordingsFromWhenItWasAhead) {
    constexpr std::int64_t hour = quenor::MicrosecondsPerHour, year = 365 * quenor::MicrosecondsPerDay;
    const TempFolder folder;
    quenor::ClockShift clock;
    const auto disk = findDisk(DiskKind::Local, folder / "");
    const std::int64_t newest = (quenor::Clock::localWall() + year) / Second;
    ClockWatch().look(*disk, disk->root());  // before that
    std::optional<ClockWatch> watch;
    const auto look = [&] { return watch->look(*disk, disk->root(), newest); };
    for (int day = 0; day < 3; ++day) {
        watch.emplace();
        for (int i = 0; i < 8; ++i) {
            EXPECT_FALSE(look()) << "on day " << day;
            clock.advance(hour);
        }
        clock.advance(16 * hour);
    }
    clock.setWall(quenor::Clock::wall() + year / 2);
    watch.emplace();
    EXPECT_TRUE(look());
    for (int i = 0; i < 20; ++i) {
        clock.advance(hour);
        look();
        EXPECT_FALSE(watch->isTrusted()) << "after hour " << i;
    }
}

/// Otherwise old recordings go within hours when somebody sets the clock wrong once more.
TEST(ClockWatch, DoubtsEachJumpForADayThoughTheDiskHasRecordingsOfTheFirst) {
    constexpr std::int64_t hour = quenor::MicrosecondsPerHour, year = 365 * quenor::MicrosecondsPerDay;
    const TempFolder folder;
    quenor::ClockShift clock;
    const auto disk = findDisk(DiskKind::Local, folder / "");
    const std::int64_t newest = (quenor::Clock::localWall() + year) / Second;
    ClockWatch watch;
    for (int jump = 1; jump <= 2; ++jump) {
        watch.look(*disk, disk->root(), newest);
        EXPECT_TRUE(watch.isTrusted());
        clock.setWall(quenor::Clock::wall() + year);
        for (int i = 0; i < 20; ++i) {
            watch.look(*disk, disk->root(), newest);
            EXPECT_FALSE(watch.isTrusted()) << "after hour " << i << " of jump " << jump;
            clock.advance(hour);
        }
        clock.setWall(quenor::Clock::wall() - year);
    }
}
