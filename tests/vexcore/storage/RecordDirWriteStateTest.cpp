#include "vexcore/storage/RecordDirWriteState.h"

#include <gtest/gtest.h>

using namespace vexcore;

TEST(RecordDirWriteState, AllowsMoreForMoreCameras) {
    const struct {
        int cameras, writes, seconds;
        bool isSlow;
    } cases[] = {{1, 4, 4, false},   {1, 5, 4, true},    {1, 1, 20, true},  {16, 24, 4, false},  {16, 25, 4, true},
                 {16, 1, 100, true}, {30, 49, 4, false}, {30, 50, 4, true}, {30, 1, 199, false}, {300, 300, 6, false}};
    quenor::ClockShift clock;
    for (const auto& [cameras, writes, seconds, isSlow] : cases) {
        RecordDirWriteState state;
        state.setLimit(cameras);
        for (int i = 0; i < writes; ++i) state.count(0, seconds * quenor::Second);
        EXPECT_FALSE(state.isSlow());
        clock.advance(601 * quenor::Second);
        state.followClock();
        EXPECT_EQ(state.isSlow(), isSlow) << cameras << " " << writes << " " << seconds;
        clock.advance(601 * quenor::Second);
        state.followClock();
        EXPECT_FALSE(state.isSlow()) << "nobody has written since";
    }
}
