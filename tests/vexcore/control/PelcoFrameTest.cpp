#include "vexcore/control/PelcoFrame.h"

#include <gtest/gtest.h>

#include "vexcore/domain/PTZOperation.h"

namespace vexcore {

TEST(PelcoFrame, IsReadAsWhatWasWritten) {
    int written = 0;
    for (int operation = 0; operation < 70; ++operation) {
        for (const std::initializer_list<int>& values : {std::initializer_list<int>{}, {5}, {5, 6}, {5, 6, 7}}) {
            const std::string frame = PelcoFrame::writeD(3, operation, values);
            if (frame.empty()) continue;
            ++written;
            PTZOperation read;
            ASSERT_TRUE(read.decodePelcoD(frame.data(), int(frame.size()))) << operation;
            EXPECT_EQ(read.getOperation(), operation);
            EXPECT_EQ(read.getAddress(), 3);
            if (operation == PTZOperation::rotatePerpendicularScan) continue;  // its frame has no place for the value
            int index = 0;
            for (const int value : values) EXPECT_EQ(read.getArg(++index), value) << operation;
        }
    }
    EXPECT_EQ(written, 37);
}

TEST(PelcoFrame, SaysNothingRatherThanAnotherAddressOrNumber) {
    for (const auto write : {PelcoFrame::writeD, PelcoFrame::writeP}) {
        EXPECT_NE(write(1, PTZOperation::presetSet, {255}), "");
        EXPECT_EQ(write(1, PTZOperation::presetSet, {256}), "");
        EXPECT_EQ(write(1, PTZOperation::presetSet, {-1}), "");
        EXPECT_EQ(write(257, PTZOperation::stop, {}), "");
        EXPECT_EQ(write(-1, PTZOperation::stop, {}), "");
    }
}

}  // namespace vexcore
