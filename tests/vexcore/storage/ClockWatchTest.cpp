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

namespace {

constexpr std::int64_t Hour = quenor::MicrosecondsPerHour, Year = 365 * quenor::MicrosecondsPerDay;

/// A disk with recordings from when the clock was a year ahead.
class ClockWatchTest : public testing::Test {
protected:
    bool look(ClockWatch& watch) { return watch.look(*disk_, disk_->root(), newest_); }

    quenor::ClockShift clock_;
    const TempFolder folder_;
    const std::shared_ptr<Disk> disk_ = findDisk(DiskKind::Local, folder_ / "");
    const std::int64_t newest_ = (quenor::Clock::localWall() + Year) / Second;
};

}  // namespace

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
    clock.setWall(quenor::Clock::wall() + Year);
    ClockWatch next;
    EXPECT_TRUE(look(next, {}));
    EXPECT_FALSE(next.isTrusted());
}

/// Otherwise a shop that is closed on Sundays keeps everything for days longer than it should, and gets false alarms.
TEST_F(ClockWatchTest, TakesNoHolidaysForAJump) {
    ClockWatch().look(*disk_, disk_->root());
    for (const std::int64_t daysOff : {2, 23, 2, 16}) {
        const std::int64_t off = daysOff * quenor::MicrosecondsPerDay;
        // Without a battery, a clock begins in the past or where it stood, until it is set.
        for (const std::int64_t behind : {std::int64_t{0}, quenor::Clock::wall(), off}) {
            clock_.setWall(quenor::Clock::wall() + off - behind);
            ClockWatch watch;
            EXPECT_FALSE(watch.look(*disk_, disk_->root())) << daysOff;
            clock_.advance(100 * Second);
            clock_.setWall(quenor::Clock::wall() + behind);
            EXPECT_FALSE(watch.look(*disk_, disk_->root())) << daysOff;
            EXPECT_TRUE(watch.isTrusted()) << daysOff;
        }
    }
}

/// Otherwise recordings go early when somebody sets the clock wrong by some days and the shop closes in the evening.
TEST_F(ClockWatchTest, DoubtsAJumpThatItHasSeenAlsoAfterAStart) {
    ClockWatch watch;
    for (int i = 0; i < 20; ++i) {
        watch.look(*disk_, disk_->root());
        clock_.advance(100 * Second);
    }
    clock_.setWall(quenor::Clock::wall() + 5 * quenor::MicrosecondsPerDay);
    EXPECT_TRUE(watch.look(*disk_, disk_->root()));
    clock_.advance(16 * Hour);
    EXPECT_TRUE(ClockWatch().look(*disk_, disk_->root()));
}

/// Otherwise each night without the recorder counts as a jump until that date has come, or a jump is believed at once.
TEST_F(ClockWatchTest, KnowsTheTimeThoughTheDiskHasRecordingsFromWhenItWasAhead) {
    ClockWatch().look(*disk_, disk_->root());  // before that
    std::optional<ClockWatch> watch;
    for (int day = 0; day < 3; ++day) {
        watch.emplace();
        for (int i = 0; i < 8; ++i) {
            EXPECT_FALSE(look(*watch)) << "on day " << day;
            clock_.advance(Hour);
        }
        clock_.advance(16 * Hour);
    }
    clock_.setWall(quenor::Clock::wall() + Year / 2);
    watch.emplace();
    EXPECT_TRUE(look(*watch));
    for (int i = 0; i < 20; ++i) {
        clock_.advance(Hour);
        look(*watch);
        EXPECT_FALSE(watch->isTrusted()) << "after hour " << i;
    }
}

/// Otherwise old recordings go within hours when somebody sets the clock wrong once more.
TEST_F(ClockWatchTest, DoubtsEachJumpForADayThoughTheDiskHasRecordingsOfTheFirst) {
    ClockWatch watch;
    for (int jump = 1; jump <= 2; ++jump) {
        look(watch);
        EXPECT_TRUE(watch.isTrusted());
        clock_.setWall(quenor::Clock::wall() + Year);
        for (int i = 0; i < 20; ++i) {
            look(watch);
            EXPECT_FALSE(watch.isTrusted()) << "after hour " << i << " of jump " << jump;
            clock_.advance(Hour);
        }
        clock_.setWall(quenor::Clock::wall() - Year);
    }
}
