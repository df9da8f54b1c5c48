#include "vexcore/recording/FilingClock.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "tests/vexcore/recording/TestDisks.h"

using namespace vexcore;
using quenor::Second;

TEST(FilingClock, KnowsSummerTimeOfCamerasThatChangeTheirClocksSooner) {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    constexpr std::int64_t Spring = 1'711'846'800, Autumn = 1'729'990'800;  // when the recorder's clock changes
    constexpr std::int64_t Winter = 3600, Summer = 7200;
    const struct {
        std::int64_t change, recorder, camera, zone;  // the second ones both in seconds after the change
    } cases[] = {
        {Spring, -10, -15, Winter},
        {Spring, -10, 5, Summer},
        {Spring, 5, -10, Winter},
        {Spring, 5, 10, Summer},
        {Autumn, -10, -15, Summer},
        {Autumn, -10, 5, Winter},
        {Autumn, 5, -10, Summer},
        {Autumn, 5, 10, Winter},
        {Autumn, 86'400, 86'390, Winter},
        {Autumn, 86'400, 86'390 + 3600, Winter},  // one that is always an hour ahead
        {Autumn, -86'400 * 30, -86'400 * 30 + 3600, Summer},
        {Autumn, -86'400 * 30, -86'400 * 30 - 40'000, Summer},
        {Autumn, 86'400 * 30, 86'400 * 30 - 40'000, Winter},  // and where somebody has set the recorder's clock
    };
    quenor::ClockShift clock;
    for (const auto& c : cases) {
        clock.setWall((c.change + c.recorder) * Second);
        EXPECT_EQ(FilingClock::isSummerTime((c.change + c.camera + c.zone) * Second), c.zone == Summer)
            << c.change << " " << c.recorder << " " << c.camera;
    }
    unsetenv("TZ");
}

TEST(FilingClock, FilesByTheClockThatIsRight) {
    quenor::ClockShift clock;
    clock.setWall(noonOfToday() * Second);
    const std::int64_t now = quenor::Clock::localWall(), day = quenor::MicrosecondsPerDay;
    const auto filed = [](const RecordDirectories& directories, std::int64_t time) {
        AVData picture;
        picture.setESStreamType(AVData::Video);
        picture.setFrameType(AVData::IFrame);
        picture.setTimeStamp(time);
        return FilingClock(directories).timeOf(picture);
    };
    TestDisks disks({"a"});
    disks.start();
    EXPECT_EQ(filed(disks.directories, now - day / 2), now - day / 2);
    EXPECT_NEAR(filed(disks.directories, 0), now, 10 * Second);
    RecordPlace place;
    std::shared_ptr<RecordDirectory> directory;
    const RecordSource source = sourceOf(disks.addCamera(1));
    ASSERT_EQ(disks.directories.createFile({source, now / Second}, false, place, directory), 0);
    clock.setWall(0);  // the recorder has lost its clock
    EXPECT_EQ(filed(disks.directories, now), now);
}
