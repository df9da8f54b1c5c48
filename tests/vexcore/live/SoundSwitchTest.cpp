/*
 * Drives a SoundSwitch through a device that answers late, refuses and finally agrees. The
 * callback notes each question and then blocks on a promise, so the test decides when the device
 * answers.
 */
#include "vexcore/live/SoundSwitch.h"

#include <gtest/gtest.h>

#include <future>

#include "platform/Clock.h"
#include "tests/vexcore/live/MessageLog.h"

namespace vexcore {
namespace {

TEST(SoundSwitch, AsksAgainWithoutHoldingUpAnybody) {
    quenor::ClockShift clock;
    Log<bool> asked;
    std::promise<int> answers[3];
    int count = 0;
    const auto turn = [&](bool on) {
        const int number = count++;
        asked.add(on);
        return answers[number].get_future().get();
    };
    SoundSwitch sound;
    sound.begin();
    sound.tend(turn);
    sound.want(true);
    // Three more calls during an unanswered question add no second one; the log still holds a
    // single true.
    for (int picture = 0; picture < 3; ++picture) sound.tend(turn);  // returns, though the device keeps silent
    EXPECT_EQ(asked.await(1), std::vector{true});
    answers[0].set_value(-213);
    sound.end();

    sound.tend(turn);
    EXPECT_EQ(asked.await(0).size(), 1u) << "not that soon";
    // The refusal, -213, leaves the wish open, but only the shifted clock lets tend() ask again.
    clock.advance(10'000'000);
    sound.tend(turn);
    answers[1].set_value(0);
    sound.end();
    // The device has agreed by now, so this call asks nothing and the log stays at two.
    sound.tend(turn);
    EXPECT_EQ(asked.await(2), std::vector({true, true}));

    sound.want(false);
    sound.tend(turn);
    answers[2].set_value(0);
    EXPECT_EQ(asked.await(3), std::vector({true, true, false}));
    sound.end();
}

}  // namespace
}  // namespace vexcore
