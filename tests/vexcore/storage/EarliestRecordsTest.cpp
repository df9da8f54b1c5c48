#include "vexcore/storage/EarliestRecords.h"

#include <gtest/gtest.h>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

using namespace vexcore;

/// Only days with something locked tell what else may go there now.
TEST(EarliestRecords, AreThoseOfAllCamerasSoonAfterThereWereNone) {
    const auto recordOf = [](const std::string& camera, std::int64_t begin) {
        return OldRecord{{"/disk", camera, "2024-01-01"}, IndexKind::Main, camera, begin, begin + 1};
    };
    const OldRecord unlocked = recordOf("gate_10.0.0.5_1", 200), earlier = recordOf("yard_10.0.0.5_2", 100);
    quenor::ClockShift clock;
    std::vector<OldRecord> all;
    EarliestRecords earliest([&] { return all; });
    EXPECT_FALSE(earliest.first());
    all = {earlier, unlocked};
    earliest.add({unlocked});
    EXPECT_EQ(earliest.first(), unlocked);
    clock.advance(60 * quenor::Second);
    EXPECT_EQ(earliest.first(), earlier);
}

/// Whoever compares disks would otherwise take those of one for younger than all that comes later.
TEST(EarliestRecords, AreNoYoungerThanTheirSearchAfterTheClockHasGoneBack) {
    quenor::ClockShift clock;
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    const OldRecord record{{"/disk", "gate_10.0.0.5_1", "2024-01-01"}, IndexKind::Main, "gate", now - 60, now};
    EarliestRecords earliest([&] { return std::vector{record}; });
    EXPECT_EQ(earliest.first()->latestBegin, record.beginTime);
    clock.setWall(quenor::Clock::wall() - 2 * quenor::MicrosecondsPerHour);
    EXPECT_LT(earliest.first()->latestBegin, now - 3600);
}
