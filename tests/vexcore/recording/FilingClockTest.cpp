#include "vexcore/recording/FilingClock.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace vexcore;
using quenor::Second;

TEST(FilingClock, KnowsSummerTimeOfCamerasThatChangeTheirClocksSooner) {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    constexpr std::int64_t Spring = 1'711'846'800, Autumn = 1'729'990'800;  // when the recorder's clock changes
    constexpr std::int64_t Winter = 3600, Summer = 7200;
    const struct {
        std::int64_t change, recorder, camera, zone;  // the second ones both in seconds after the change
    } cases[] = {
        {Spring, -10, -15, Winter},       {Spring, -10, 5, Summer},
        {Spring, 5, -10, Winter},         {Spring, 5, 10, Summer},
        {Autumn, -10, -15, Summer},       {Autumn, -10, 5, Winter},
        {Autumn, 5, -10, Summer},         {Autumn, 5, 10, Winter},
        {Autumn, 86'400, 86'390, Winter}, {Autumn, 86'400, 86'390 + 3600, Winter},  // one that is always an hour ahead
    };
    quenor::ClockShift clock;
    for (const auto& c : cases) {
        clock.setWall((c.change + c.recorder) * Second);
        EXPECT_EQ(FilingClock::isSummerTime((c.change + c.camera + c.zone) * Second), c.zone == Summer)
            << c.change << " " << c.recorder << " " << c.camera;
    }
    unsetenv("TZ");
}
