#include <gtest/gtest.h>

#include "tests/vexcore/configure/OperationWalk.h"
#include "vexcore/PTZKeeper.h"
#include "vexcore/PTZTourEx.h"
#include "vexcore/RemotePTZConfigure.h"
#include "vexcore/UserDefineParam.h"

namespace vexcore {
namespace {

class PTZConfigure : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(ptz_.open(), 0); }

    static PTZTourEx tour(const char* name, int stops) {
        PTZTourEx tour;
        tour.setTourID(3);
        tour.setTourName(name);
        for (int i = 1; i <= stops; ++i) {
            PTZTourPoint point;
            point.setPresetId(i);
            point.setWaitTime(10 * i);
            point.setSpeed(5);
            tour.addTourPoint(point);
        }
        return tour;
    }
    std::vector<PTZTourEx> tours() {
        std::vector<PTZTourEx> tours;
        EXPECT_EQ(ptz_.getPTZTour(1, tours), 0);
        return tours;
    }

    OperationWalk walk_;
    RemotePTZConfigure ptz_{walk_.getAccount()};
};

TEST_F(PTZConfigure, KeepsTheOldTourWhenTheNewOneIsRefused) {
    const PTZTourEx night = tour("Night", 3), day = tour("Day", 2);
    ASSERT_EQ(ptz_.setPTZTour(1, night), 0);
    for (const int granted : {0, 1, 2}) {  // requests before the refused one: to tell the old tour, and to delete it
        walk_.tell("401 times=1 result=-505");
        if (granted > 0) walk_.tell("401/51 times=" + std::to_string(granted));
        EXPECT_EQ(ptz_.setPTZTour(1, day), -505);
        EXPECT_EQ(tours(), std::vector{night}) << granted;
    }
    EXPECT_EQ(ptz_.setPTZTour(1, day), 0);
    EXPECT_EQ(tours(), std::vector{day});
}

TEST_F(PTZConfigure, StoresTheFirstOfItsKind) {
    walk_.tell("401/51 times=1 result=0");  // some devices say no more when they have none
    const PTZTourEx night = tour("Night", 3);
    EXPECT_EQ(ptz_.setPTZTour(1, night), 0);
    EXPECT_EQ(tours(), std::vector{night});
}

TEST_F(PTZConfigure, GivesNoOtherCamerasKeeper) {
    PTZKeeper keeper;
    keeper.setCameraId(1);
    keeper.setWaitTime(30);
    EXPECT_EQ(ptz_.getPTZKeeper(2, keeper), 0);
    EXPECT_EQ(keeper.getCameraId(), 2);
    EXPECT_EQ(keeper.getWaitTime(), PTZKeeper().getWaitTime());
}

TEST_F(PTZConfigure, LeavesWhatTheDeviceDoesntTell) {
    UserDefineParam param;
    param.setParamType(std::string("Keeper"));
    for (const char* name : {"CameraId", "KeeperType"}) {
        UserDefineParamItem item;
        item.setParamItemType(name);
        item.setParamItemValue("1");
        param.addParamItem(item);
    }
    ASSERT_EQ(ptz_.insertParam({param}), 0);
    PTZKeeper keeper;
    keeper.setWaitTime(30);
    EXPECT_EQ(ptz_.getPTZKeeper(1, keeper), 0);
    EXPECT_EQ(keeper.getKeeperType(), 1);
    EXPECT_EQ(keeper.getWaitTime(), 30);
    int state = 2;
    EXPECT_EQ(ptz_.getPTZKeeperState(1, state), 0);
    EXPECT_EQ(state, 2);
}

}  // namespace
}  // namespace vexcore
