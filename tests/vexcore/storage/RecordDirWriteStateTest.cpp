#include "vexcore/storage/RecordDirWriteState.h"

#include <gtest/gtest.h>

using namespace vexcore;

TEST(RecordDirWriteState, AllowsMoreForMoreCameras) {
    const struct {
        int cameras, writes, seconds;
        bool isOver;
    } cases[] = {{1, 4, 4, false},   {1, 5, 1, true},    {1, 1, 20, true},  {16, 24, 4, false},  {16, 25, 1, true},
                 {16, 1, 100, true}, {30, 30, 3, false}, {30, 50, 1, true}, {30, 1, 199, false}, {300, 300, 6, false}};
    for (const auto& [cameras, writes, seconds, isOver] : cases) {
        RecordDirWriteState state;
        state.setLimit(cameras);
        for (int i = 0; i < writes; ++i) state.addSlowWrite(seconds);
        EXPECT_EQ(state.isOverLimit(), isOver) << cameras << " " << writes << " " << seconds;
        state.reset();
        EXPECT_FALSE(state.isOverLimit());
    }
}
